const PARAMETERS = ['nutritionInvitation', 'invitationToken']

/** The one-time code of a canteen invitation, when the page was opened by its link. */
export function readNutritionInvitationTokenFromLocation(): string | null {
  const query = new URLSearchParams(location.search)
  const token = PARAMETERS.map(name => query.get(name)).find(value => value !== null)
  return token?.trim() || null
}

/** A code that stays in the address would go on into bookmarks and the history. */
export function clearNutritionInvitationTokenFromLocation(): void {
  try {
    const address = new URL(location.href)
    for (const name of PARAMETERS) address.searchParams.delete(name)
    history.replaceState(history.state, '', `${address.pathname}${address.search}${address.hash}`)
  } catch {
    // Some web views refuse to change the address of a page that came from a file.
  }
}
