// Packs a release of the launcher for the current system: node scripts/pack.mjs
// - updates/: files for the update server. They belong into the folder of UPDATE_BASE_URL, without its final "/auto"
// - an archive with the launcher and everything it needs except a browser
// - maps/: source maps, which are not published. `npm run trace` uses them to find the source lines of a user's log
import { createPackage } from '@electron/asar'
import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { chmodSync, copyFileSync, cpSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, dirname, join, relative, resolve } from 'node:path'
import { parseArgs } from 'node:util'
import { gzipSync } from 'node:zlib'
import { runnerImport } from 'vite'
import { packagesWithFiles } from './build.mjs'

const root = resolve(import.meta.dirname, '..')
const { module: files } = await runnerImport(join(root, 'runtime/app/update/releaseFiles.ts'))
const os = { win32: 'windows', darwin: 'osx' }[process.platform] ?? 'linux'

const { values: options } = parseArgs({
  options: {
    program: { type: 'string', default: join(root, 'dist') },
    version: { type: 'string', default: readJson(join(root, 'package.json')).version },
    to: { type: 'string', default: join(root, 'dist/release') },
  },
})

const folder = mkdtempSync(join(tmpdir(), 'pack-'))
try {
  const program = join(folder, 'ostrel-launcher/dist')
  // If the version built into the program differed from that of the release, the launcher would offer the same update again and again.
  if (!readFileSync(join(options.program, 'main/main.js'), 'utf8').includes(`version: "${options.version}"`)) {
    throw new Error(`The built program is another version than ${options.version}. Set "version" in package.json, and build it anew.`)
  }
  copyProgram(options.program, program)
  await writeUpdate(program, options.version, join(options.to, 'updates'))
  writeArchive(dirname(program), options.version, options.to)
  copyMaps(options.program, join(options.to, 'maps', options.version))
  console.log(`Version ${options.version} is in ${options.to}\n${describeRuntime()}`)
} catch (error) {
  console.error(error.message)
  process.exitCode = 1
} finally {
  rmSync(folder, { recursive: true, force: true })
}

/** Copies all files that the launcher reads at run time, without sources of native code and libraries for other systems. */
function copyProgram(built, target) {
  const own = `${process.platform}-${process.arch}`
  const isOfOther = (path) => basename(dirname(path)) === 'prebuilds' && basename(path) !== own
  // On Linux, the tray icon needs no extra program.
  const trayProgram = { windows: 'tray_windows_release.exe', osx: 'tray_darwin_release' }[os]
  const isOtherTray = (path) => basename(dirname(path)) === 'traybin' && basename(path) !== trayProgram
  const filter = (path) => !/\.(map|[ch]|cc|cpp|d\.ts)$/.test(path) && !isOfOther(path) && !isOtherTray(path)
  for (const part of ['main', 'bridge', 'renderer']) cpSync(join(built, part), join(target, part), { recursive: true, filter })
  for (const path of findPackages(packagesWithFiles, root)) cpSync(path, join(target, relative(root, path)), { recursive: true, filter })
  // `systray2` contains its program without execute permission, and users may lack the right to change that.
  if (os === 'osx') chmodSync(join(target, 'node_modules/systray2/traybin', trayProgram), 0o755)
  // Without this file, Node would load the program's scripts as CommonJS modules.
  writeFileSync(join(target, 'package.json'), JSON.stringify({ type: 'module' }))
}

/** Returns the folders of packages and all their dependencies, as Node finds them from a folder. */
function findPackages(names, from, found = new Set()) {
  for (const name of names) {
    const path = findPackage(name, from)
    // Optional packages for other systems are skipped: they are not installed, so they have no folder.
    if (!path || found.has(path)) continue
    found.add(path)
    const { dependencies, optionalDependencies } = readJson(join(path, 'package.json'))
    findPackages(Object.keys({ ...dependencies, ...optionalDependencies }), path, found)
  }
  return found
}

function findPackage(name, from) {
  const path = join(from, 'node_modules', name)
  if (existsSync(path)) return path
  return from === root ? undefined : findPackage(name, dirname(from))
}

/** Writes the files for the update server: the release's description, and the archive with its digest and a compressed copy. */
async function writeUpdate(program, version, target) {
  const name = files.getArchiveName(version, os, process.arch)
  const archive = join(target, os, version, name)
  await createPackage(program, join(folder, name))
  const content = readFileSync(join(folder, name))
  if (existsSync(archive) && !content.equals(readFileSync(archive))) {
    throw new Error(
      `Version ${version} was packed before, as another program. Whoever has that would never be offered this one: set a higher "version" in package.json. If nobody has it yet, delete ${dirname(archive)}.`,
    )
  }
  mkdirSync(dirname(archive), { recursive: true })
  writeFileSync(archive, content)
  writeFileSync(`${archive}.gz`, gzipSync(content))
  writeFileSync(`${archive}.sha256`, createHash('sha256').update(content).digest('hex'))

  const description = join(target, 'auto', `latest-${files.PLATFORM_WORDS[os]}.json`)
  const earlier = existsSync(description) ? readJson(description) : {}
  // Archives for other architectures are packed on other machines, so existing entries of the same version are kept.
  const others = earlier.version === version ? earlier.assets.filter((asset) => asset.name !== name) : []
  const assets = [...others, { name, browser_download_url: `../${os}/${version}/${name}` }]
  mkdirSync(dirname(description), { recursive: true })
  writeFileSync(description, JSON.stringify({ tag_name: version, version, published_at: new Date().toISOString(), assets }, null, 2))
}

/** Writes the archive for users: the launcher with Node and a program or script to start it. */
function writeArchive(launcher, version, target) {
  const needsLibraries = Object.entries(process.config.variables).some(([name, value]) => name.startsWith('node_shared') && value === true)
  if (needsLibraries) throw new Error('This Node.js needs libraries of this machine, so players cannot use it. Take one from nodejs.org.')
  copyFileSync(process.execPath, join(launcher, basename(process.execPath)))
  writeStarter(launcher)
  copyLicenses(join(launcher, 'licenses'))
  const archive = join(target, `ostrel-launcher-${version}-${os}-${process.arch}.${os === 'windows' ? 'zip' : 'tar.gz'}`)
  // Git for Windows puts another tar on the path, which cannot write zip archives.
  const tar = os === 'windows' ? join(process.env.WINDIR, 'System32/tar.exe') : 'tar'
  // `-a` selects the format by the archive's extension.
  const { status } = spawnSync(tar, ['-acf', archive, '-C', dirname(launcher), basename(launcher)], { stdio: 'inherit' })
  if (status !== 0) throw new Error(`${archive} could not be written. What tar says above tells why.`)
}

/** Copies the licences of Node and the fonts. Other packages have theirs next to their code, or in the built `licenses.md`. */
function copyLicenses(target) {
  const [runtime, home] = [dirname(process.execPath), dirname(dirname(process.execPath))]
  const ofRuntime = [runtime, home, join(home, 'share/doc/nodejs')].map((folder) => join(folder, 'LICENSE')).find(existsSync)
  if (!ofRuntime) console.warn('This Node.js came without its licence. Put that into the archive before you give it away.')
  const fonts = ['@fontsource-variable/inter', '@fontsource-variable/rubik', 'material-icons']
  mkdirSync(target, { recursive: true })
  for (const font of fonts) copyFileSync(join(findPackage(font, root), 'LICENSE'), join(target, `${basename(font)}.txt`))
  if (ofRuntime) copyFileSync(ofRuntime, join(target, 'nodejs.txt'))
}

function copyMaps(built, target) {
  const filter = (path) => statSync(path).isDirectory() || path.endsWith('.map')
  for (const part of ['main', 'renderer']) cpSync(join(built, part), join(target, part), { recursive: true, filter })
}

/** Describes the packed version of Node, with a warning if it gets no security fixes any more. */
function describeRuntime() {
  const [major] = process.versions.node.split('.')
  const end = { 20: '2026-04-30', 21: '2024-06-01', 22: '2027-04-30', 23: '2025-06-01', 24: '2028-04-30', 25: '2026-06-01', 26: '2029-04-30' }[major]
  const brings = `It brings Node.js ${process.versions.node}`
  return end && new Date(end) < new Date() ? `${brings}, which has had no security fixes since ${end}. Better pack it with one that has.` : `${brings}.`
}

function writeStarter(launcher) {
  if (os === 'windows') return compileStarter(join(launcher, 'Ostrel Launcher.exe'))
  const file = join(launcher, os === 'osx' ? 'Ostrel Launcher.command' : 'ostrel-launcher')
  // Path of the start script. Symbolic links to it are resolved only on Linux: older versions of macOS have no `readlink -f`, and
  // no links that start programs.
  const own = os === 'linux' ? '$(readlink -f "$0")' : '$0'
  writeFileSync(file, `#!/bin/sh\nfolder=$(cd "$(dirname "${own}")" && pwd)\nexec "$folder/node" "$folder/dist/main/start.mjs" "$@"\n`)
  chmodSync(file, 0o755)
}

/** Compiles the program that starts the launcher, with the C# compiler that is part of every Windows. */
function compileStarter(target) {
  const compiler = join(process.env.WINDIR, 'Microsoft.NET/Framework/v4.0.30319/csc.exe')
  const icon = join(root, 'runtime/windows/icons/light.ico')
  const args = ['/nologo', '/target:winexe', `/win32icon:${icon}`, `/out:${target}`, join(import.meta.dirname, 'windowsStarter.cs')]
  const { status } = spawnSync(compiler, args, { stdio: 'inherit' })
  if (status !== 0) throw new Error(`The starter for Windows could not be compiled by ${compiler}. What it says above tells why.`)
}

function readJson(path) {
  return JSON.parse(readFileSync(path, 'utf8'))
}
