import { execFile } from 'node:child_process'
import { createHash } from 'node:crypto'
import { constants, existsSync } from 'node:fs'
import { access, copyFile, readFile, readlink } from 'node:fs/promises'
import { join, sep } from 'node:path'
import { promisify } from 'node:util'
import { walkFolder } from '../../runtime/files/walkFolder.js'
import { findProgram } from '../support/findProgram.ts'
import { runJavaTool } from './jars.ts'
import { makeOnce } from './makeOnce.ts'
import type { World } from './World.ts'

const INDEX = '/v1/products/java-runtime/2ec0cc96c44e5a76b9c8b7c39df7210883d12871/all.json'
const addressOfObject = (name: string) => (sha1: string) => `https://piston-data.mojang.com/v1/objects/${sha1}/${name}`

/**
 * Serves stand-ins for the game's own Java runtimes as single files, and for Zulu's as archives, both made from this machine's
 * Java. Returns the archive's entry in Zulu's catalogue.
 */
export async function serveJavaRuntimes(world: World) {
  const isWindows = process.platform === 'win32'
  const name = `zulu17.44.15-ca-jre17.0.8-${isWindows ? 'win' : 'linux'}_x64`
  const archiveName = isWindows ? `${name}.zip` : `${name}.tar.gz`
  const options = ['--add-modules', 'java.base', '--strip-java-debug-attributes', '--no-header-files', '--no-man-pages']
  // Under Wine, this machine's Java is a Linux program. The served runtime then contains the stand-in that starts it.
  const standIn = isWindows ? findProgram('java') : undefined
  const folder = await makeOnce('runtime', [archiveName, options, standIn && (await readFile(standIn, 'base64'))], async (folder) => {
    await runJavaTool('jlink', ...options, '--output', join(folder, name))
    for (const program of ['java.exe', 'javaw.exe'].map((file) => join(folder, name, 'bin', file))) {
      if (standIn && !existsSync(program)) await copyFile(standIn, program)
    }
    if (isWindows) await runJavaTool('jar', '-cM0f', join(folder, archiveName), '-C', folder, name)
    else await promisify(execFile)('tar', ['-I', 'gzip --fast', '-cf', join(folder, archiveName), '-C', folder, name])
  })

  const files = await offerFolder(world, join(folder, name))
  const describe = (files: object, name: string) => {
    const manifest = world.offer((sha1) => `https://piston-meta.mojang.com/v1/packages/${sha1}/manifest.json`, JSON.stringify({ files }))
    return [{ availability: { group: 1, progress: 100 }, manifest, version: { name, released: '2023-08-01T00:00:00+00:00' } }]
  }
  const modules = { type: 'file', executable: false, downloads: { raw: world.offer(addressOfObject('modules'), await renameVersion(join(folder, name))) } }
  const runtimes = {
    'java-runtime-gamma': describe(files, '17.0.8'),
    'java-runtime-epsilon': describe({ ...files, 'lib/modules': modules }, '25.0.1'),
    'jre-legacy': [],
  }
  const index = JSON.stringify({ linux: runtimes, 'windows-x64': runtimes })
  for (const host of ['piston-meta', 'launchermeta']) world.offer(`https://${host}.mojang.com${INDEX}`, index)

  const archive = await readFile(join(folder, archiveName))
  const { url, size } = world.offer(`https://cdn.azul.com/zulu/bin/${archiveName}`, archive)
  const sha256 = createHash('sha256').update(archive).digest('hex')
  return { features: [], architecture: 'x64', os: process.platform, sha256, size, url }
}

/** Returns the runtime's modules file, changed so that Java reports version 25. */
async function renameVersion(runtime: string): Promise<Buffer> {
  const [, version] = /JAVA_VERSION=(.+)/.exec(await readFile(join(runtime, 'release'), 'utf8'))!
  const modules = await readFile(join(runtime, 'lib/modules'))
  // The version number is replaced in place, so it must keep its length.
  const start = 'version "'
  modules.write('25', modules.indexOf(start + version.slice(1)) + start.length)
  return modules
}

/** Serves every file of a Java runtime, and returns the list in the format of the game's runtime manifests. */
async function offerFolder(world: World, folder: string) {
  const entries: Record<string, object> = {}
  for await (const entry of walkFolder(folder)) {
    const path = join(entry.parentPath, entry.name)
    const name = path.slice(folder.length + 1).replaceAll(sep, '/')
    if (entry.isDirectory()) {
      entries[name] = { type: 'directory' }
    } else if (entry.isSymbolicLink()) {
      entries[name] = { type: 'link', target: await readlink(path) }
    } else {
      const executable = await access(path, constants.X_OK).then(
        () => true,
        () => false,
      )
      entries[name] = { type: 'file', executable, downloads: { raw: world.offer(addressOfObject(entry.name), await readFile(path)) } }
    }
  }
  return entries
}
