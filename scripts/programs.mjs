// Looks for the programs that the launcher and its tests need from the system.
import { accessSync, constants, existsSync, mkdirSync, readFileSync, readdirSync, rmSync } from 'node:fs'
import { delimiter, join, resolve } from 'node:path'
import { renameSync } from '../runtime/files/rename.js'
import { runProgram } from './runProgram.mjs'

const browser = {
  anyOf: ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge', 'microsoft-edge-stable'],
  package: readIfThere('/etc/os-release').includes('ID=ubuntu') ? 'chromium-browser' : 'chromium',
}

/** They make a screen where there is none. */
const virtualScreen = [
  { anyOf: ['Xvfb'], package: 'xvfb' },
  { anyOf: ['openbox'], package: 'openbox' },
]
/** They show the file dialogs. */
const dialogs = { anyOf: ['zenity', 'kdialog'], package: 'zenity' }
const hasScreen = !!(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)

/** What tests need, on whichever system the launcher runs. */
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

/** What must be on the search path, and the Debian package that brings it. */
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
    // Not meant to be called by users, so it lies beside the search path.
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

/** Packages for the networks of the tests. Installed, some would run as services from then on, so they are only unpacked. */
const unpacked = ['coturn', 'iproute2', 'miniupnpd-nftables', 'nftables']

/** Installs what is missing where that needs no question; elsewhere fails with the command that does it. */
export async function installPrograms(purpose) {
  // On Windows and macOS the launcher finds its browser in the places where those keep programs.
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

/** Puts them there with the libraries that the system lacks. Where that cannot be done, the tests that need them are skipped. */
async function unpackPrograms(folder) {
  if (existsSync(folder) || !isOnPath('apt-get')) return
  console.log(`Unpacking ${unpacked.join(', ')}`)
  const archives = resolve(`${folder}.new/archives`)
  mkdirSync(join(archives, 'partial'), { recursive: true })
  // Nothing is installed, so this neither needs the administrator nor waits for another installation.
  const options = ['-o', `Dir::Cache::archives=${archives}/`, '-o', 'Debug::NoLocking=1', '-o', 'Acquire::Retries=0']
  const download = () => run('apt-get', ['install', '-qq', '-y', '--no-install-recommends', '--download-only', ...options, ...unpacked])
  try {
    try {
      await download()
    } catch (error) {
      if (process.getuid() !== 0) throw error
      // The list of packages may be missing, or name versions that have gone.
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
