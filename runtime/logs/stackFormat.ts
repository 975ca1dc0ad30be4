/** Where the program lies; its bundled modules all lie in this folder. */
const programFolder = new URL('.', import.meta.url).href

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
  return text.replace(file, () => file.replace(programFolder, `/${build}/`).replaceAll('\\', '/'))
}
