/*
 * Turns the chosen files of an instance into one archive with up to three manifests, for
 * CurseForge, MCBBS and Modrinth. Files are first hashed and matched with the markets. A loop then
 * decides for each file whether the requested manifests can name it or whether it goes into
 * `overrides`. The manifest objects are shared along the way: the loop adds entries to them, so
 * they are written to the archive last.
 */
import pLimit from 'p-limit'
import { ModpackException } from '#shared/exceptions/Exception'
import type { Instance, RuntimeVersions } from '#shared/instances/Instance'
import type { CurseforgeV1Client } from '#shared/market/CurseforgeV1Client'
import type { ModrinthV2Client } from '#shared/market/ModrinthV2Client'
import { getCurseforgeModpackFromInstance, getMcbbsModpackFromInstance, getModrinthModpackFromInstance } from '#shared/modpacks/createManifests'
import type { ModrinthModpackFile } from '#shared/modpacks/manifests'
import { isAllowInModrinthModpack } from '#shared/modpacks/modrinthHosts'
import type { ResourceMetadata } from '#shared/resources/ResourceMetadata'
import type { ExportedModpackFile, ExportModpackOptions } from '#shared/services/ModpackService'
import type { VersionHeader } from '#shared/versions/VersionHeader'
import { FileWork, type Next, type RunPart } from '../core/tasks/FileWork.ts'
import type { SubmitTask } from '../core/tasks/keys.ts'
import { ZipTask } from '../core/tasks/ZipTask.ts'
import { resolveInside } from '../files/resolveInside.ts'
import { hashLog, isLog } from '../instances/gameLogs.ts'
import { getFile } from '../resources/files.ts'
import type { ResourceManager } from '../resources/ResourceManager.ts'
import type { ResourceWorker } from '../resources/ResourceWorker.ts'
import { addGameFile } from './export/addGameFile.ts'
import { getOwnMemory } from './export/getOwnMemory.ts'
import { findUnchangedFiles } from './findUnchangedFiles.ts'
import { getContentHash } from './getContentHash.ts'

interface ExportContext {
  instance: Instance
  /** Installed version for the modpack. Without it, the modpack gets the versions in the instance's settings. */
  version?: VersionHeader
  modrinth: ModrinthV2Client
  curseforge: CurseforgeV1Client
  resources: ResourceManager
  worker: ResourceWorker
}

/** A file of the exported modpack. Digest and metadata are only set if the manifests need them. */
interface ExportedFile extends ExportedModpackFile {
  realPath: string
  sha1: string
  metadata?: ResourceMetadata
  /**
   * Set only if a Modrinth manifest is wanted and metadata was found. Its `downloads` may be empty
   * until `findAddresses` has run, and can stay so.
   */
  modrinth?: ModrinthModpackFile
}

/** Number of files that the export reads at once. */
const CONCURRENCY = 8

/**
 * Expects a path relative to the instance, with forward slashes: `mods/a.jar` matches,
 * `config/mods/a.jar` does not.
 */
const isContent = (path: string) => /^(mods|resourcepacks|shaderpacks)\//.test(path)

/** Exports an instance as a modpack. Files that a market offers are only listed in the manifest. All others are in the archive. */
export async function exportModpack(context: ExportContext, options: ExportModpackOptions, submit: SubmitTask) {
  const { instancePath, destinationPath } = options
  const files = { reads: [instancePath], changes: [destinationPath] }
  // Hashing and market lookups finish inside this work before `runPart` gets the filled `ZipTask`.
  const write = async (next: Next, runPart: RunPart) => runPart(await createArchive(context, options, next))
  await submit(new FileWork('modpack.export', { instance: instancePath }, files, write))
}

async function createArchive(context: ExportContext, options: ExportModpackOptions, next: Next): Promise<ZipTask> {
  const { emitCurseforge, emitMcbbs, emitModrinth } = options
  const instance = describeInstance(context, options)
  const curseforge = emitCurseforge ? getCurseforgeModpackFromInstance(instance) : undefined
  const mcbbs = emitMcbbs ? getMcbbsModpackFromInstance(instance) : undefined
  const modrinth = emitModrinth ? getModrinthModpackFromInstance(instance) : undefined

  const limit = pLimit(CONCURRENCY)
  // The results keep the order of `options.files`, so the manifests list files in that order. One
  // file that cannot be read rejects the whole export.
  const files = await Promise.all(options.files.map((file) => limit(() => next().then(() => readFile(context, options, file)))))
  // Has to come before the loop, which treats a file without downloads as one that Modrinth's
  // manifest cannot name.
  if (modrinth) await findAddresses(context, files)
  // MCBBS manifests name files by CurseForge's project and file IDs, so either format needs this
  // match. Overrides are left out, as they are archived in any case.
  const ofCurseforge = curseforge || mcbbs ? files.filter(({ override }) => !override) : []
  const unchanged = await findUnchangedFiles(context.curseforge, context.resources, ofCurseforge)

  const task = new ZipTask(options.destinationPath)
  task.addEmptyDirectory('overrides')
  for (const file of files) {
    const { path, sha1, metadata, override } = file
    // The lookup is by object, not by path: `files` must hold the same objects that were passed to
    // `findUnchangedFiles`.
    const identity = unchanged.has(file) ? metadata!.curseforge : undefined
    const isAtModrinth = !override && !!file.modrinth?.downloads.length
    if (identity) {
      curseforge?.files!.push({ projectID: identity.projectId, fileID: identity.fileId, required: true })
      mcbbs?.files!.push({ projectID: identity.projectId, fileID: identity.fileId, type: 'curse', force: false })
    }
    if (isAtModrinth) modrinth?.files.push(file.modrinth!)

    // A file may stay out of the archive only if all requested formats can name it. With
    // CurseForge and Modrinth both wanted, a mod that has CurseForge IDs but no Modrinth download
    // is archived, too.
    const isNamed = (!(curseforge || mcbbs) || identity) && (!modrinth || isAtModrinth)
    // Without any manifest, `isNamed` is true for every file, as no format objects. The second
    // condition then keeps them all in the archive.
    if (isNamed && (curseforge || mcbbs || modrinth)) continue
    await addGameFile(task, file.realPath, path, `overrides/${path}`)
    // Archived files without CurseForge IDs are listed by path and digest, which is why `readFile`
    // hashes even plain files for MCBBS.
    if (!identity) mcbbs?.files!.push({ type: 'addon', force: false, path, hash: sha1 })
  }

  const manifests = { 'manifest.json': curseforge, 'mcbbs.packmeta': mcbbs, 'modrinth.index.json': modrinth }
  for (const [name, manifest] of Object.entries(manifests)) {
    if (manifest) task.addBuffer(Buffer.from(JSON.stringify(manifest, null, 4)), name)
  }
  return task
}

/** Describes the modpack for its manifests: the instance with the name, author and versions that the user has entered. */
function describeInstance({ instance, version }: ExportContext, options: ExportModpackOptions): Instance {
  // Later properties win over the spread instance. `||` makes an empty name, author or version
  // fall back to the instance's own, which `??` would not.
  return {
    ...instance,
    ...getOwnMemory(instance),
    name: options.name || instance.name,
    author: options.author || instance.author,
    modpackVersion: options.version || instance.modpackVersion,
    runtime: version ? getRuntime(version) : instance.runtime,
  }
}

const getRuntime = ({ minecraft, forge, neoForged, fabric, quilt, optifine }: VersionHeader): RuntimeVersions => ({
  ...{ minecraft, forge, neoForged, optifine },
  ...{ fabricLoader: fabric, quiltLoader: quilt },
})

async function readFile(
  { instance, resources, worker }: ExportContext,
  { emitMcbbs, emitModrinth, strictModeInModrinth }: ExportModpackOptions,
  file: ExportedModpackFile,
): Promise<ExportedFile> {
  const realPath = resolveInside(instance.path, file.path)
  // Files other than mods and packs only need a digest in manifests of MCBBS.
  if (!isContent(file.path) && !emitMcbbs) return { ...file, realPath, sha1: '' }
  const sha1 = isLog(file.path) ? await hashLog(realPath) : await getContentHash(realPath, resources, worker)
  // An override goes into the archive whatever the markets offer, so the lookups below are
  // skipped.
  if (!isContent(file.path) || file.override) return { ...file, realPath, sha1 }

  const metadata = await resources.getMetadataByHash(sha1)
  // Without metadata there is no Modrinth entry, and a Modrinth export then puts the file into the
  // archive.
  if (!emitModrinth || !metadata) return { ...file, realPath, sha1, metadata }
  const addresses = await resources.getUriByHash(sha1)
  const { client, server } = file.env ?? {}
  // Addresses that do not parse or are not allowed in the chosen mode are dropped. An empty list
  // is no error, as `findAddresses` fills it where it can.
  const modrinth: ModrinthModpackFile = {
    path: file.path,
    hashes: { sha1, sha512: (await worker.checksum(realPath, 'sha512'))! },
    downloads: addresses.filter((address) => URL.canParse(address) && isAllowInModrinthModpack(address, strictModeInModrinth)),
    fileSize: (await getFile(realPath))!.size,
    // `client` and `server` are both written, as some launchers take a missing one as "not needed".
    ...((client || server) && { env: { client: client || 'required', server: server || 'required' } }),
  }
  return { ...file, realPath, sha1, metadata, modrinth }
}

/** Looks up all files without a download URL at Modrinth, with one request. */
async function findAddresses({ modrinth: client, resources }: ExportContext, files: ExportedFile[]) {
  // Files without a Modrinth entry give `undefined`, which is not 0, so each file that is left has
  // `modrinth` set.
  const waiting = files.filter(({ modrinth }) => modrinth?.downloads.length === 0)
  if (waiting.length === 0) return
  const versions = await client.getProjectVersionsByHash(waiting.map((file) => file.sha1)).catch((cause) => {
    throw new ModpackException({ type: 'modrinthSilent' }, `Modrinth does not say which files it has: ${cause.message}`, { cause })
  })
  // A version can have several files, so the URL is taken from the one with the same digest. Files
  // without a match yield nothing, keep their empty `downloads` and end up in the archive.
  const updates = waiting.flatMap(({ sha1, modrinth }) => {
    const version = versions[sha1]
    const url = version?.files.find((file) => file.hashes.sha1 === sha1)?.url
    if (!version || !url) return []
    // Changes the entry inside `files` itself, where `createArchive` reads it afterwards.
    modrinth!.downloads.push(url)
    return [{ hash: sha1, uris: [url], metadata: { modrinth: { projectId: version.project_id, versionId: version.id } } }]
  })
  await resources.updateMetadata(updates)
}
