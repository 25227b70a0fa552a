/**
 * What is typed on the sign-in page stands in no state, so that no password does. A render for the network's
 * sake takes it over from the page before; one that answers the user's own press begins with empty fields.
 */
export function rememberSignIn(root: HTMLElement): (fresh: HTMLElement) => void {
  const values = findFields(root).map(field => field.value)
  const isInvitationOpen = findInvitation(root)?.open
  return fresh => {
    for (const [index, field] of findFields(fresh).entries()) field.value = values[index] ?? field.value
    const invitation = findInvitation(fresh)
    if (invitation && isInvitationOpen !== undefined) invitation.open = isInvitationOpen
  }
}

function findFields(root: HTMLElement): HTMLInputElement[] {
  return [...root.querySelectorAll<HTMLInputElement>('.login-panel input')]
}

function findInvitation(root: HTMLElement): HTMLDetailsElement | null {
  return root.querySelector<HTMLDetailsElement>('.login-panel details')
}
