import { accessSync, constants, statSync } from 'node:fs'
import { delimiter, join } from 'node:path'

/** Names of browsers on the search path. Debian's own Chromium comes before the branded ones. */
const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'chrome', 'microsoft-edge', 'microsoft-edge-stable']

const MAC_PROGRAMS = [
  'Google Chrome.app/Contents/MacOS/Google Chrome',
  'Chromium.app/Contents/MacOS/Chromium',
  'Microsoft Edge.app/Contents/MacOS/Microsoft Edge',
]

const WINDOWS_PROGRAMS = ['Google\\Chrome\\Application\\chrome.exe', 'Chromium\\Application\\chrome.exe', 'Microsoft\\Edge\\Application\\msedge.exe']

/** The browser in `TARQ_BROWSER`, or else the first one installed. */
export function findBrowser(env = process.env, platform = process.platform): string {
  const named = env.TARQ_BROWSER
  if (named) {
    if (!isProgram(named)) throw new Error(`TARQ_BROWSER names "${named}", which is not a program.`)
    return named
  }
  const found = getCandidates(env, platform).find(isProgram)
  if (!found) {
    throw new Error('The launcher shows its windows with a browser that it did not find: please install Chromium, Google Chrome or Microsoft Edge.')
  }
  return found
}

function getCandidates(env: NodeJS.ProcessEnv, platform: NodeJS.Platform): string[] {
  if (platform === 'win32') {
    const roots = [env.LOCALAPPDATA, env.PROGRAMFILES, env['PROGRAMFILES(X86)']].filter((root) => !!root)
    return WINDOWS_PROGRAMS.flatMap((program) => roots.map((root) => join(root!, program)))
  }
  if (platform === 'darwin') {
    const roots = ['/Applications', join(env.HOME ?? '', 'Applications')]
    return MAC_PROGRAMS.flatMap((program) => roots.map((root) => join(root, program)))
  }
  const folders = (env.PATH ?? '').split(delimiter).filter((folder) => folder)
  return NAMES.flatMap((name) => folders.map((folder) => join(folder, name)))
}

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK)
    return statSync(path).isFile()
  } catch {
    return false
  }
}
