// Keeps the installed packages equal to those of the lock file.
import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'

/** Installs the packages of the lock file when they are missing or of other versions. */
export function installPackages() {
  if (arePackagesInstalled()) return
  console.log('Installing packages')
  // Every package brings its programs ready made. For a rare processor npm would compile them, and fail without a compiler.
  const { status } = spawnSync('npm', ['ci', '--ignore-scripts', '--loglevel=error'], { stdio: 'inherit', shell: process.platform === 'win32' })
  if (status !== 0) throw new Error('The packages could not be installed. What npm says above tells why.')
}

function arePackagesInstalled() {
  // npm notes here what it has really put into the folder.
  const record = 'node_modules/.package-lock.json'
  if (!existsSync(record)) return false
  const installed = readPackages(record)
  return Object.entries(readPackages('package-lock.json')).every(
    // The empty path is the launcher itself; optional packages are left out where the system cannot use them.
    ([path, { version, optional }]) => path === '' || installed[path]?.version === version || (optional && !installed[path]),
  )
}

const readPackages = (path) => JSON.parse(readFileSync(path, 'utf8')).packages
