import { fileURLToPath } from 'node:url'

/** Where the program lies, with its packages. */
const programFolder = new URL('../..', import.meta.url)
/** Some modules are known by their address, others by their path. */
const folderNames = [programFolder.href, fileURLToPath(programFolder).replaceAll('\\', '/')]

/** Lets the stacks of this thread's errors name the program's files without telling where it is installed. */
export function installStackFormat(build = 0) {
  Error.prepareStackTrace = ({ name, message }, frames) => {
    const lines = frames.map((frame) => `\n    at ${formatFrame(frame, build)}`)
    return `${name || 'Error'}: ${message ?? ''}${lines.join('')}`
  }
}

function formatFrame(frame: NodeJS.CallSite, build: number): string {
  const text = String(frame)
  const file = frame.getFileName()
  if (!file || frame.isNative()) return text
  const shortened = folderNames.reduce((name, folder) => name.replace(folder, `/${build}/`), file.replaceAll('\\', '/'))
  return text.replace(file, () => shortened)
}
