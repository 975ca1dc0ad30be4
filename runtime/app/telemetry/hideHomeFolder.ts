import { homedir } from 'node:os'
import { pathToFileURL } from 'node:url'

/** Takes the user's name out of paths, in whatever way they are written. */
export function createHomeFolderFilter(home = homedir()): (text: string) => string {
  const address = pathToFileURL(home).pathname
  const forms = [home, home.replaceAll('\\', '/'), home.replaceAll('\\', '\\\\'), address].filter((form) => form.length > 1)
  return (text) => forms.reduce((result, form) => result.replaceAll(form, '~'), text)
}
