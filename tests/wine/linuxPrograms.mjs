// The programs of Linux that serve Windows, and what each needs so that it passes for one of Windows.
import { spawn } from 'node:child_process'
import { copyFileSync } from 'node:fs'
import { join, win32 } from 'node:path'
import { STAND_IN, toLinux } from './places.mjs'

const tools = ['curl', 'openssl', 'tar', 'unzip', 'zip']
const javaTools = ['jar', 'jarsigner', 'java', 'javac', 'javap', 'javaw', 'jlink', 'keytool']

export const TOOLS_FOLDER = 'C:\\tools'
export const JAVA_FOLDER = 'C:\\Program Files\\Java\\jdk\\bin'

/** Where stand-ins lie from the start. */
export const STAND_INS = [...tools.map((name) => `${TOOLS_FOLDER}\\${name}.exe`), ...javaTools.map((name) => `${JAVA_FOLDER}\\${name}.exe`)]

/** Starts what a stand-in was asked for. Gives the means to write to its descriptors, and to end it. */
export function startLinuxProgram({ command: [path, ...words], variables, folder }, onOutput, onExit) {
  const name = win32.parse(path).name.replace('javaw', 'java')
  const args = words.map(toLinux)
  const env = { ...variables, PATH: process.env.PATH, LC_ALL: 'C.UTF-8' }
  // In a group of its own, so that whatever it starts can be ended with it.
  const child = spawn('setpriv', ['--pdeathsig', 'KILL', name, ...args], { cwd: toLinux(folder), env, detached: true })
  child.stdin.on('error', () => {})
  for (const descriptor of [1, 2]) child.stdio[descriptor].on('data', (bytes) => onOutput(descriptor, bytes))
  child.on('error', (error) => onOutput(2, Buffer.from(error.message)))
  child.on('close', (code) => {
    if (name === 'jlink' && code === 0) addStandIns(args[args.indexOf('--output') + 1])
    onExit(code ?? 1)
  })
  return {
    write(descriptor, bytes) {
      if (descriptor !== 0) return
      if (bytes.length === 0) child.stdin.end()
      else child.stdin.write(args.includes('MultiJarLauncher') ? translateOrders(bytes) : bytes)
    },
    end() {
      try {
        process.kill(-child.pid, 'SIGKILL')
      } catch {
        // It has ended by itself.
      }
    },
  }
}

/** A Java that is made for Windows has these two. */
function addStandIns(java) {
  for (const name of ['java.exe', 'javaw.exe']) copyFileSync(STAND_IN, join(java, 'bin', name))
}

/** The programs of Forge's installer get their arguments as lines of Base64. */
function translateOrders(bytes) {
  const translate = (line) => Buffer.from(String(Buffer.from(line, 'base64')).split('\0').map(toLinux).join('\0')).toString('base64')
  return String(bytes).replace(/^.+$/gm, translate)
}
