import { homedir } from 'node:os'
import { pathToFileURL } from 'node:url'

/** Returns a function that replaces the home folder in texts, in all spellings, as its path contains the user's name. */
export function createHomeFolderFilter(home = homedir()): (text: string) => string {
  const address = pathToFileURL(home).pathname
  const forms = [home, home.replaceAll('\\', '/'), home.replaceAll('\\', '\\\\'), address].filter((form) => form.length > 1)
  return (text) => forms.reduce((result, form) => result.replaceAll(form, '~'), text)
}
