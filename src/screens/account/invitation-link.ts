const TOKEN_PARAMETERS = ['nutritionInvitation', 'invitationToken']

/** Returns the one-time code of a canteen invitation if the app was opened with an invitation link. */
export function readNutritionInvitationTokenFromLocation(): string | null {
  const query = new URLSearchParams(location.search)
  const token = TOKEN_PARAMETERS.map(name => query.get(name)).find(value => value !== null)
  return token?.trim() || null
}

/** Removes the code from the address. Otherwise it would get into bookmarks and the browser history. */
export function clearNutritionInvitationTokenFromLocation(): void {
  try {
    const address = new URL(location.href)
    for (const name of TOKEN_PARAMETERS) address.searchParams.delete(name)
    history.replaceState(history.state, '', `${address.pathname}${address.search}${address.hash}`)
  } catch {
    // Some web views don't allow a page that was loaded from a file to change its address.
  }
}
