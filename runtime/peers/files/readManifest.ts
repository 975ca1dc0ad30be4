import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { InstanceManifest } from '#shared/instances/InstanceManifest'
import { AnyError } from '#shared/exceptions/AnyError'
import { limitModpackConfig } from '#shared/modpacks/limitModpackConfig'
import { tryParseJson } from '#shared/util/tryParseJson'
import { Ajv } from 'ajv'
import { isInstallable } from '../../instances/install/isInstallable.ts'

/** Maximum size of a shared instance's manifest, in bytes. Enough for `MAX_FILES`. */
export const MAX_MANIFEST_SIZE = 12 * 1024 * 1024
/** Maximum size of a friend's manifest without its files, in bytes. Every window gets this part. */
const MAX_INFO_SIZE = 256 * 1024
/** Maximum size of one file's entry in a friend's manifest, in bytes. */
const MAX_FILE_SIZE = 64 * 1024
/** Maximum number of files in a shared instance. The largest have about 50,000, with 160 bytes in the manifest for each. */
export const MAX_FILES = 75_000

const [QUOTE, ESCAPE, OPEN_LIST, CLOSE_LIST, OPEN_RECORD, CLOSE_RECORD] = Buffer.from('"\\[]{}')

type InstanceInfo = Omit<InstanceManifest, 'files'>

const text = (maxLength = 1024) => ({ type: 'string', maxLength })
const texts = { type: 'array', items: text(4096), maxItems: 256 }
const record = (properties: Record<string, object>) => ({ type: 'object', properties, additionalProperties: false })

// Removes all properties of a friend's manifest that are not in the schema. One is a file's project on a market: only markets can
// be trusted with it, as it would apply to all games of this user that have the file.
const ajv = new Ajv({ removeAdditional: true })
const isInfo = ajv.compile<InstanceInfo>({
  ...record({
    name: text(),
    description: text(65536),
    runtime: { type: 'object', required: ['minecraft'], additionalProperties: text() },
    mcOptions: texts,
    vmOptions: texts,
    minMemory: { type: 'number' },
    maxMemory: { type: 'number' },
  }),
  required: ['name', 'runtime'],
})
const isFile = ajv.compile<InstanceFile>({
  ...record({
    path: text(4096),
    size: { type: 'integer', minimum: 0 },
    hashes: { type: 'object', additionalProperties: text(128) },
    downloads: { type: 'array', items: text(4096), maxItems: 32 },
  }),
  required: ['path', 'hashes'],
})

/** Receives a friend's manifest. Throws if it is larger than `MAX_MANIFEST_SIZE`. */
export async function receiveManifest(stream: AsyncIterable<Buffer>): Promise<Uint8Array<ArrayBuffer>> {
  const chunks: Buffer[] = []
  let size = 0
  for await (const chunk of stream) {
    size += chunk.length
    if (size > MAX_MANIFEST_SIZE) throw createManifestError()
    chunks.push(chunk)
  }
  // A new buffer, because one from the pool that Node's buffers share could not be transferred to a thread.
  const json = new Uint8Array(size)
  for (const chunk of chunks.reverse()) json.set(chunk, (size -= chunk.length))
  return json
}

/**
 * Parses a friend's manifest, and removes what another player must not decide.
 * @param remoteId id of the friend's launcher, which is added to each file as a source
 * @returns the files one by one: all of them need many times as much memory as their JSON
 */
export function readManifest(json: Uint8Array, remoteId: string): { info: InstanceInfo; files: Iterable<InstanceFile> } {
  const parts = split(Buffer.from(json.buffer, json.byteOffset, json.length))
  const info = tryParseJson(`${parts.info}`)
  if (!isInfo(info)) throw createManifestError()
  return { info: { ...info, ...(limitModpackConfig(info) as typeof info) }, files: readFiles(parts.files, remoteId) }
}

function* readFiles(list: Buffer[], remoteId: string) {
  for (const json of list) {
    const file = tryParseJson(`${json}`)
    if (!isFile(file)) throw createManifestError()
    if (isUsable(file)) yield addSource(file, remoteId)
  }
}

/**
 * Separates the files from the rest of a manifest's JSON, without parsing it. Each part has its own size limit, because a few
 * megabytes of brackets would become hundreds when parsed.
 */
function split(json: Buffer): { info: Buffer; files: Buffer[] } {
  const info: Buffer[] = []
  const files: Buffer[] = []
  let infoStart = 0
  let fileStart = 0
  let depth = 0
  /** Name of the current property of the manifest. */
  let name = ''
  for (let index = 0; index < json.length; index++) {
    const character = json[index]
    if (character === QUOTE) {
      const start = index++
      while (index < json.length && json[index] !== QUOTE) index += json[index] === ESCAPE ? 2 : 1
      if (depth === 1) name = json.toString('latin1', start + 1, Math.min(index, start + 10))
    } else if (character === OPEN_LIST || character === OPEN_RECORD) {
      depth++
      if (name !== 'files') continue
      if (depth === 2) info.push(json.subarray(infoStart, index + 1))
      if (depth === 3) fileStart = index
    } else if (character === CLOSE_LIST || character === CLOSE_RECORD) {
      depth--
      if (name !== 'files') continue
      if (depth === 1) infoStart = index
      if (depth === 2 && (files.push(json.subarray(fileStart, index + 1)) > MAX_FILES || index - fileStart > MAX_FILE_SIZE)) throw createManifestError()
    }
  }
  info.push(json.subarray(infoStart))
  if (info.reduce((size, { length }) => size + length, 0) > MAX_INFO_SIZE) throw createManifestError()
  return { info: Buffer.concat(info), files }
}

/** Whether a friend's file can be installed and checked: without size and SHA-1, the launcher would accept a wrong or endless one. */
function isUsable({ path, size, hashes }: InstanceFile): boolean {
  return size !== undefined && /^[0-9a-f]{40}$/.test(hashes.sha1 ?? '') && isInstallable(path)
}

function addSource(file: InstanceFile, remoteId: string): InstanceFile {
  const downloads = file.downloads?.filter((url) => url.startsWith('https://')) ?? []
  return { ...file, downloads: [...downloads, `peer://${remoteId}/${file.path.split('/').map(encodeURIComponent).join('/')}`] }
}

const createManifestError = () => new AnyError('PeerProtocolError', 'What the other player shares is no game')
