import { readFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { InternalError } from '#shared/exceptions/AnyError'
import type { OptifineVersion } from '#shared/services/InstallService'
import { isFabricLoaderLibrary, isForgeLibrary } from '#shared/versions/loaderVersions'
import type { VersionManifest } from '#shared/versions/VersionManifest'
import { SignalTask } from '../../../core/tasks/SignalTask.ts'
import { task } from '../../../core/tasks/TaskRoutine.ts'
import { checksum } from '../../../files/checksum.ts'
import { copyFile } from '../../../files/copyFile.ts'
import { parseJson } from '../../../files/parseJson.ts'
import { readdirIfPresent } from '../../../files/presence.ts'
import { replaceBy } from '../../../files/links.ts'
import { makeFolder } from '../../../files/makeFolder.ts'
import { replaceFile } from '../../../files/replaceFile.ts'
import { getEntriesRecord, open, readAllEntries, readEntry } from '../../../files/zip.ts'
import { LibraryInfo } from '../../versions/libraries.ts'
import { MinecraftFolder, type MinecraftLocation } from '../../versions/MinecraftFolder.ts'
import { Version } from '../../versions/Version.ts'
import type { InstallerOptions } from '../InstallerOptions.ts'
import { tryJavas } from '../installerJavas.ts'
import { runJava } from '../runJava.ts'
import { downloadOptifine, getOptifineJar, type OptifineSource } from './DownloadOptifineTask.ts'
import { getOptifineFullVersion } from './optifineSite.ts'
import { readOptifineConfig } from './readOptifineConfig.ts'

/** Possible paths of OptiFine's configuration class in its jar. They differ between versions. */
const CONFIG_ENTRIES = ['net/optifine/Config.class', 'Config.class', 'notch/net/optifine/Config.class']
const PATCHER = 'optifine.Patcher'

interface OptifineInstall {
  version: OptifineVersion
  sources: OptifineSource[]
  /** Id of the installed version on which OptiFine is installed. Default: the game without a mod loader. */
  inheritFrom?: string
}

/** Installs OptiFine on an installed version. */
export function installOptifineTask({ version, sources, inheritFrom }: OptifineInstall, location: MinecraftLocation, options: InstallerOptions) {
  return task('installOptifine', async function () {
    const folder = MinecraftFolder.from(location)
    await downloadOptifine(this, version, sources, folder, options)
    const installer = getOptifineJar(folder, version)
    const { minecraft, release, launchWrapper, hasPatcher } = await readInstaller(installer)
    const manifest = generateOptifineVersion(release, minecraft, launchWrapper?.version)
    const [wrapper, optifine] = manifest.libraries!.map(({ name }) => folder.getLibraryByPath(LibraryInfo.resolve(name).path))
    if (launchWrapper?.jar) await replaceFile(wrapper!, launchWrapper.jar)
    if (!(await isDescribed(optifine!, manifest.libraries![1]!.name, folder))) {
      await this.yield(new PatchTask(installer, hasPatcher ? folder.getVersionJar(minecraft) : undefined, optifine!, options))
    }
    // OptiFine's libraries are generated or unpacked here, so their digests are taken from the files themselves.
    const own = [launchWrapper?.jar && wrapper, optifine]
    for (const [index, library] of manifest.libraries!.entries()) {
      if (own[index]) library.sha1 = await checksum(own[index], 'sha1')
    }

    // The version file is written last, so that every version in the list can be started.
    const stacked = inheritFrom ? await putOn(inheritFrom, manifest, `${inheritFrom}-Optifine-${getOptifineFullVersion(version)}`, folder, options) : manifest
    await replaceFile(folder.getVersionJson(stacked.id), JSON.stringify(stacked, null, 4))
    return stacked.id
  })
}

/**
 * Whether OptiFine's library has the digest that an installed version expects. All versions with this OptiFine share the file:
 * patching it again may change its bytes, and the others would count as damaged.
 */
async function isDescribed(file: string, library: string, folder: MinecraftFolder): Promise<boolean> {
  const sha1 = await checksum(file, 'sha1')
  if (!sha1) return false
  const describes = async (id: string) => {
    const { libraries = [] }: VersionManifest = parseJson(await readFile(folder.getVersionJson(id), 'utf8'))
    return libraries.some((entry) => entry.name === library && entry.sha1 === sha1)
  }
  const versions = await readdirIfPresent(folder.versions)
  const answers = await Promise.all(versions.map((id) => describes(id).catch(() => false)))
  return answers.includes(true)
}

/** Returns the version file for OptiFine on top of another mod loader. */
async function putOn(parent: string, manifest: VersionManifest, id: string, folder: MinecraftFolder, { warn }: InstallerOptions): Promise<VersionManifest> {
  const { libraries, mainClass } = await Version.parse(folder, parent)
  const stacked = { ...manifest, id, inheritsFrom: parent }
  // Forge and NeoForge need their own main class. OptiFine's would not start them.
  if (libraries.some((library) => isForgeLibrary(library) || library.groupId.startsWith('net.neoforged'))) {
    return { ...stacked, arguments: { game: ['--tweakClass', 'optifine.OptiFineForgeTweaker'], jvm: [] }, mainClass }
  }
  if (libraries.some(isFabricLoaderLibrary)) warn?.('Installing optifine over a fabric! This might not work!')
  return stacked
}

async function readInstaller(installer: string) {
  const zip = await open(installer)
  try {
    const entries = getEntriesRecord(await readAllEntries(zip))
    const read = async (name: string) => entries[name] && (await readEntry(zip, entries[name]))
    const config = CONFIG_ENTRIES.find((name) => entries[name])
    if (!config) {
      const [entry] = CONFIG_ENTRIES
      const details = { error: 'BadOptifineJarError', optifine: installer, entry }
      throw new InternalError('BadOptifineJarError', `Missing entry ${entry} in optifine installer: ${installer}`, undefined, details)
    }
    const { MC_VERSION, OF_EDITION, OF_RELEASE } = readOptifineConfig((await read(config))!)
    const wrapperVersion = (await read('launchwrapper-of.txt'))?.toString().trim()
    return {
      minecraft: String(MC_VERSION).replace(/\.0$/, ''),
      release: `${OF_EDITION}_${OF_RELEASE}`,
      launchWrapper: wrapperVersion ? { version: wrapperVersion, jar: await read(`launchwrapper-of-${wrapperVersion}.jar`) } : undefined,
      hasPatcher: !!entries[`${PATCHER.replace('.', '/')}.class`],
    }
  } finally {
    zip.close()
  }
}

/**
 * Creates the version file for OptiFine on the game without a mod loader.
 * @param launchWrapper version of OptiFine's own launch wrapper, if the jar contains one
 */
function generateOptifineVersion(release: string, minecraft: string, launchWrapper?: string): VersionManifest {
  const time = new Date().toISOString()
  return {
    id: `${minecraft}-Optifine_${release}`,
    inheritsFrom: minecraft,
    arguments: { game: ['--tweakClass', 'optifine.OptiFineTweaker'], jvm: [] },
    releaseTime: time,
    time,
    type: 'release',
    libraries: [
      { name: launchWrapper ? `optifine:launchwrapper-of:${launchWrapper}` : 'net.minecraft:launchwrapper:1.12' },
      { name: `optifine:Optifine:${minecraft}_${release}` },
    ],
    mainClass: 'net.minecraft.launchwrapper.Launch',
    minimumLauncherVersion: 21,
  }
}

/** Creates OptiFine's library by patching the game's jar. For old versions, the library is the downloaded jar. */
class PatchTask extends SignalTask<void> {
  constructor(
    private readonly installer: string,
    private readonly gameJar: string | undefined,
    private readonly library: string,
    private readonly options: InstallerOptions,
  ) {
    super()
    this.to = library
    this.setName('jar')
  }

  protected override async work(signal: AbortSignal): Promise<void> {
    const { installer, gameJar, library, options } = this
    await makeFolder(dirname(library))
    if (!gameJar) return replaceBy(library, (beside) => copyFile(installer, beside))
    const patch = (java: string) => replaceBy(library, (beside) => runJava(java, ['-cp', installer, PATCHER, gameJar, installer, beside], { signal }))
    await tryJavas(options.javas ?? [], patch).catch((error: Error) => {
      if (error.name === 'Error') error.name = 'OptifinePatchError'
      throw error
    })
  }
}
