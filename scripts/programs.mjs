// Checks for the system programs that the launcher and its tests need, and installs missing ones.
import { accessSync, constants, existsSync, mkdirSync, readFileSync, readdirSync, rmSync } from 'node:fs'
import { delimiter, join, resolve } from 'node:path'
import { renameSync } from '../runtime/files/rename.js'
import { runProgram } from './runProgram.mjs'

const browser = {
  anyOf: ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge', 'microsoft-edge-stable'],
  package: readIfThere('/etc/os-release').includes('ID=ubuntu') ? 'chromium-browser' : 'chromium',
}

/** A virtual screen and a window manager, for machines without a screen. */
const virtualScreen = [
  { anyOf: ['Xvfb'], package: 'xvfb' },
  { anyOf: ['openbox'], package: 'openbox' },
]
const dialogs = { anyOf: ['zenity', 'kdialog'], package: 'zenity' }
const hasScreen = !!(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)

const testTools = [
  browser,
  ...virtualScreen,
  { anyOf: ['javac'], package: 'openjdk-17-jdk-headless' },
  { anyOf: ['xdotool'], package: 'xdotool' },
  { anyOf: ['openssl'], package: 'openssl' },
  { anyOf: ['curl'], package: 'curl' },
  { anyOf: ['zip'], package: 'zip' },
  { anyOf: ['unzip'], package: 'unzip' },
]

/** Programs that have to be on the PATH, each with its Debian package. */
const needs = {
  start: [browser, dialogs, ...(hasScreen ? [] : virtualScreen)],
  test: [
    ...testTools,
    { anyOf: ['xprop'], package: 'x11-utils' },
    { anyOf: ['xdg-mime'], package: 'xdg-utils' },
    { anyOf: ['gio'], package: 'libglib2.0-bin' },
    { anyOf: ['dbus-daemon'], package: 'dbus-daemon' },
    { anyOf: ['zenity'], package: 'zenity' },
    { anyOf: ['gnome-keyring-daemon'], package: 'gnome-keyring' },
    // Not on the PATH itself, as users do not call this program.
    { anyOf: ['../lib/openssh/sftp-server'], package: 'openssh-sftp-server' },
  ],
  windows: [
    ...testTools,
    { anyOf: ['wineserver'], package: 'wine' },
    { anyOf: ['../lib/wine/wine64'], package: 'wine64' },
    { anyOf: ['x86_64-w64-mingw32-gcc'], package: 'gcc-mingw-w64-x86-64-win32' },
    { anyOf: ['gcc'], package: 'gcc' },
  ],
}

/** Packages for the tests' virtual networks. They are only unpacked, as installing them would start some as services. */
const unpacked = ['coturn', 'iproute2', 'miniupnpd-nftables', 'nftables']

/** Installs missing programs if apt-get can do so without a password. Otherwise, fails with the command that the user has to run. */
export async function installPrograms(purpose) {
  // Nothing has to be installed on Windows and macOS, where the launcher finds its browser in the usual folders.
  if (process.platform !== 'linux') return
  await installMissing(
    needs[purpose].filter((need) => !need.anyOf.some(isOnPath)),
    purpose,
  )
  if (purpose === 'test') await unpackPrograms('dist/programs')
}

async function installMissing(missing, purpose) {
  if (missing.length === 0) return
  const packages = missing.map((need) => need.package)
  const request = `${hasScreen || purpose !== 'start' ? '' : 'There is no screen here. '}Please install what is missing`
  if (!isOnPath('apt-get')) throw new Error(`${request}: ${missing.map((need) => need.anyOf[0]).join(', ')}.`)
  if (process.getuid() !== 0) throw new Error(`${request}: sudo apt-get install ${packages.join(' ')}`)
  console.log(`Installing ${packages.join(', ')}`)
  await run('apt-get', ['update', '-q'])
  await run('apt-get', ['install', '-q', '-y', '--no-install-recommends', ...packages])
}

/** Unpacks packages with the libraries that the system lacks. If that fails, the tests that need them are skipped. */
async function unpackPrograms(folder) {
  if (existsSync(folder) || !isOnPath('apt-get')) return
  console.log(`Unpacking ${unpacked.join(', ')}`)
  const archives = resolve(`${folder}.new/archives`)
  mkdirSync(join(archives, 'partial'), { recursive: true })
  // Downloading works without root, and need not wait for another installation's lock.
  const options = ['-o', `Dir::Cache::archives=${archives}/`, '-o', 'Debug::NoLocking=1', '-o', 'Acquire::Retries=0']
  const download = () => run('apt-get', ['install', '-qq', '-y', '--no-install-recommends', '--download-only', ...options, ...unpacked])
  try {
    try {
      await download()
    } catch (error) {
      if (process.getuid() !== 0) throw error
      // Updates apt's package lists, as they may be missing or outdated.
      await run('apt-get', ['update', '-q'])
      await download()
    }
    for (const archive of readdirSync(archives).filter((name) => name.endsWith('.deb'))) await run('dpkg', ['-x', join(archives, archive), `${folder}.new`])
    rmSync(archives, { recursive: true })
    renameSync(`${folder}.new`, folder)
  } catch (error) {
    console.log(error.message)
    rmSync(`${folder}.new`, { recursive: true, force: true })
  }
}

const run = (program, args) => runProgram(program, args, { env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } })

function isOnPath(program) {
  return process.env.PATH.split(delimiter).some((folder) => {
    try {
      accessSync(join(folder, program), constants.X_OK)
      return true
    } catch {
      return false
    }
  })
}

function readIfThere(path) {
  return existsSync(path) ? readFileSync(path, 'utf8') : ''
}
