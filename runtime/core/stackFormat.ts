import { fileURLToPath } from 'node:url'

/** The launcher's installation folder. */
const programFolder = new URL('../..', import.meta.url)
/** The installation folder as stack traces contain it: as a URL for some modules, and as a path for others. */
const folderNames = [programFolder.href, fileURLToPath(programFolder).replaceAll('\\', '/')]

/** Replaces the installation folder in the stack traces of this thread, so that they do not tell where it is. */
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
