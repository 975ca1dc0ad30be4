// Keeps the installed packages in line with the lock file.
import { execFileSync } from 'node:child_process'
import { copyFileSync, existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { renameSync } from '../runtime/files/rename.js'
import { runProgram } from './runProgram.mjs'

/** On Windows, npm is a script and can only be started by a shell. */
const options = { shell: process.platform === 'win32' }

/** Installs the packages of a folder's lock file if some are missing or have another version. */
export async function installPackages(owner = '.') {
  const [lockFile, target] = [join(owner, 'package-lock.json'), join(owner, 'node_modules')]
  if (arePackagesInstalled(lockFile, target)) return
  console.log('Installing packages')
  // The old packages are replaced only after the new ones were installed successfully.
  const folder = 'dist/.packages'
  try {
    mkdirSync(folder, { recursive: true })
    for (const file of [join(owner, 'package.json'), '.npmrc']) copyFileSync(file, join(folder, basename(file)))
    writeFileSync(join(folder, 'package-lock.json'), JSON.stringify(readLockWithAddresses(lockFile)))
    await install(folder).catch(() => {
      console.log('Trying again with the addresses that the registry gives')
      copyFileSync(lockFile, join(folder, 'package-lock.json'))
      return install(folder)
    })
    rmSync(target, { recursive: true, force: true })
    renameSync(join(folder, 'node_modules'), target)
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}

/** Installs single packages into a folder of their own. @param wanted version and digest of each package, by name */
export async function installApart(folder, wanted) {
  const dependencies = Object.fromEntries(Object.entries(wanted).map(([name, { version }]) => [name, version]))
  const packages = { '': { dependencies }, ...Object.fromEntries(Object.entries(wanted).map(([name, entry]) => [`node_modules/${name}`, entry])) }
  mkdirSync(folder, { recursive: true })
  writeFileSync(join(folder, 'package.json'), JSON.stringify({ dependencies }))
  writeFileSync(join(folder, 'package-lock.json'), JSON.stringify({ lockfileVersion: 3, packages }))
  await installPackages(folder)
}

// Without install scripts, as all packages contain prebuilt programs. On rare architectures, the scripts would need a compiler.
const install = (cwd) => runProgram('npm', ['ci', '--ignore-scripts', '--loglevel=error'], { ...options, cwd })

/** Adds the download URLs that the lock file lacks. Otherwise, npm requests each package's metadata first, which doubles the time. */
function readLockWithAddresses(lockFile) {
  const lock = JSON.parse(readFileSync(lockFile, 'utf8'))
  const registry = execFileSync('npm', ['config', 'get', 'registry'], { ...options, encoding: 'utf8' })
    .trim()
    .replace(/\/$/, '')
  for (const [path, entry] of Object.entries(lock.packages)) {
    const name = entry.name ?? path.split('node_modules/').at(-1)
    if (entry.integrity) entry.resolved ??= `${registry}/${name}/-/${basename(name)}-${entry.version}.tgz`
  }
  return lock
}

function arePackagesInstalled(lockFile, target) {
  // npm's record of the packages that it really installed.
  const record = join(target, '.package-lock.json')
  if (!existsSync(record)) return false
  const installed = readPackages(record)
  return Object.entries(readPackages(lockFile)).every(
    // The empty path is the launcher itself. Optional packages are not installed on systems that do not support them.
    ([path, { version, optional }]) => path === '' || installed[path]?.version === version || (optional && !installed[path]),
  )
}

const readPackages = (path) => JSON.parse(readFileSync(path, 'utf8')).packages
