/** Returns parameters of the page's URL and removes them there, so that a reload does not apply them again. Missing ones are null. */
export function takeFromAddress(...names: string[]): (string | null)[] {
  const address = new URL(location.href)
  const values = names.map((name) => address.searchParams.get(name))
  for (const name of names) address.searchParams.delete(name)
  history.replaceState(history.state, '', address)
  return values
}
