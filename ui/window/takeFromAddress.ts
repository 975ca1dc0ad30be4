/**
 * Reads what the host tells the page in its address, and takes it out: when the page is loaded anew, it must not do it
 * again. Answers with null for what is not there.
 */
export function takeFromAddress(...names: string[]): (string | null)[] {
  const address = new URL(location.href)
  const values = names.map((name) => address.searchParams.get(name))
  for (const name of names) address.searchParams.delete(name)
  history.replaceState(history.state, '', address)
  return values
}
