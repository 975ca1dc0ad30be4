/**
 * Explains why installing an app failed: known messages get a sentence, other errors are shown as
 * text, such as "Error: timeout".
 */
const MESSAGES: Record<string, string> = {
  NonHTML: 'The url is not targeting an html!',
  InvalidHTML: 'The url is not targeting an valid html! Maybe manifest in html is missing!',
}

export function describeInstallError(error: unknown): string | undefined {
  if (!error) return undefined
  const { message = '' } = error as Partial<Error>
  return MESSAGES[message] ?? String(error)
}
