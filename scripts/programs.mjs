// Looks for the programs that the launcher and its tests need from the system.
import { spawnSync } from 'node:child_process'
import { accessSync, constants, existsSync, readFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'

const browser = {
  anyOf: ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge', 'microsoft-edge-stable'],
  package: readIfThere('/etc/os-release').includes('ID=ubuntu') ? 'chromium-browser' : 'chromium',
}

/** They make a screen where there is none. */
const virtualScreen = [
  { anyOf: ['Xvfb'], package: 'xvfb' },
  { anyOf: ['openbox'], package: 'openbox' },
]
const hasScreen = !!(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)

/** What must be on the search path, and the Debian package that brings it. */
const needs = {
  start: [browser, ...(hasScreen ? [] : virtualScreen)],
  test: [
    browser,
    ...virtualScreen,
    { anyOf: ['javac'], package: 'openjdk-17-jdk-headless' },
    { anyOf: ['xdotool'], package: 'xdotool' },
    { anyOf: ['xprop'], package: 'x11-utils' },
    { anyOf: ['xdg-mime'], package: 'xdg-utils' },
    { anyOf: ['gio'], package: 'libglib2.0-bin' },
    { anyOf: ['dbus-daemon'], package: 'dbus-daemon' },
    { anyOf: ['zenity'], package: 'zenity' },
    { anyOf: ['gnome-keyring-daemon'], package: 'gnome-keyring' },
    { anyOf: ['openssl'], package: 'openssl' },
    { anyOf: ['curl'], package: 'curl' },
    { anyOf: ['zip'], package: 'zip' },
    { anyOf: ['unzip'], package: 'unzip' },
    // Not meant to be called by users, so it lies beside the search path.
    { anyOf: ['../lib/openssh/sftp-server'], package: 'openssh-sftp-server' },
  ],
}

/** Installs what is missing where that needs no question; elsewhere fails with the command that does it. */
export function installPrograms(purpose) {
  // On Windows and macOS the launcher finds its browser in the places where those keep programs.
  if (process.platform !== 'linux') return
  const missing = needs[purpose].filter((need) => !need.anyOf.some(isOnPath))
  if (missing.length === 0) return

  const packages = missing.map((need) => need.package)
  const request = `${hasScreen || purpose === 'test' ? '' : 'There is no screen here. '}Please install what is missing`
  if (!isOnPath('apt-get')) throw new Error(`${request}: ${missing.map((need) => need.anyOf[0]).join(', ')}.`)
  if (process.getuid() !== 0) throw new Error(`${request}: sudo apt-get install ${packages.join(' ')}`)
  console.log(`Installing ${packages.join(', ')}`)
  run('apt-get', ['update', '-q'])
  run('apt-get', ['install', '-q', '-y', '--no-install-recommends', ...packages])
}

function run(program, args) {
  const { status } = spawnSync(program, args, { stdio: 'inherit', env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } })
  if (status !== 0) throw new Error(`"${program} ${args.join(' ')}" failed. What it says above tells why.`)
}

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
