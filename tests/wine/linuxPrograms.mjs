// Starts Linux programs for tests under Wine. Windows programs call stand-ins, which request them.
import { spawn } from 'node:child_process'
import { win32 } from 'node:path'
import { toLinux, toLinuxPath } from './places.mjs'
import { getTranslators } from './translators.mjs'

const tools = ['curl', 'endProgramsOf', 'openbox', 'openssl', 'rm', 'tar', 'unzip', 'xdotool', 'Xvfb', 'zip']
const javaTools = ['jar', 'jarsigner', 'java', 'javac', 'javap', 'javaw', 'jlink', 'keytool']

export const TOOLS_FOLDER = 'C:\\tools'
export const JAVA_FOLDER = 'C:\\Program Files\\Java\\jdk\\bin'

/** Paths of all stand-ins for Linux programs that exist from the start of Wine. */
export const STAND_INS = [
  ...tools.map((name) => `${TOOLS_FOLDER}\\${name}.exe`),
  ...javaTools.map((name) => `${JAVA_FOLDER}\\${name}.exe`),
  'C:\\Program Files\\Google\\Chrome\\Application\\chrome.exe',
]

/** Commands of programs that have another name on Linux. The browser gets the same flags as in `Home.createBrowser`, and may run as root. */
const COMMANDS = {
  javaw: ['java'],
  chrome: ['chromium', '--remote-debugging-port=0', '--disable-backgrounding-occluded-windows', '--no-sandbox'],
}

/** Home folders of the running Linux programs, by process. */
const homes = new Map()

/** Starts the Linux program that a stand-in requested. Returns functions to write to its file descriptors and to end it. */
export function startLinuxProgram({ command: [path, ...words], variables, folder }, onOutput, onExit) {
  const { name } = win32.parse(path)
  if (name === 'endProgramsOf') return void endProgramsOf(words[0]).then(() => onExit(0))

  const env = { ...variables, PATH: process.env.PATH, LC_ALL: 'C.UTF-8', HOME: variables.USERPROFILE }
  const stdio = Array(name === 'chrome' ? 5 : 3).fill('pipe')
  const command = [...(COMMANDS[name] ?? [name]), ...words.map(toLinux)]
  // The program runs in its own process group, so that its child processes can be ended with it.
  const child = spawn('setpriv', ['--pdeathsig', 'KILL', ...command], { cwd: toLinuxPath(folder), env, stdio, detached: true })
  homes.set(child, env.HOME)

  const translators = getTranslators(name, words)
  const inputs = child.stdio.map((stream, descriptor) => {
    const translator = translators[descriptor]
    const isInput = descriptor === 0 || descriptor === 3
    stream.on('error', () => {})
    if (isInput) return translator ? (translator.pipe(stream), translator) : stream
    const output = translator ? stream.pipe(translator) : stream
    output.on('data', (bytes) => onOutput(descriptor, bytes))
  })
  child.on('error', (error) => onOutput(2, Buffer.from(error.message)))
  child.on('close', (code) => {
    homes.delete(child)
    // The exit is reported after the last output of the streams that convert paths.
    setImmediate(onExit, code ?? 1)
  })
  return {
    write: (descriptor, bytes) => (bytes.length > 0 ? inputs[descriptor]?.write(bytes) : inputs[descriptor]?.end()),
    // Xvfb is ended with SIGTERM, as it leaves its socket behind when it is killed.
    end: () => endGroup(child, name === 'Xvfb' ? 'SIGTERM' : 'SIGKILL'),
  }
}

function endProgramsOf(homeName) {
  const children = [...homes].filter(([, home]) => home?.endsWith(`/${homeName}`)).map(([child]) => child)
  for (const child of children) endGroup(child, 'SIGKILL')
  return Promise.all(children.map((child) => new Promise((resolve) => child.on('close', resolve))))
}

function endGroup(child, signal) {
  try {
    if (homes.has(child)) process.kill(-child.pid, signal)
  } catch {
    // The program has already ended.
  }
}
