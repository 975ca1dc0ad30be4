import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { InstanceManifest } from '#shared/instances/InstanceManifest'
import { AnyError } from '#shared/exceptions/AnyError'
import { limitModpackConfig } from '#shared/modpacks/limitModpackConfig'
import { Ajv } from 'ajv'
import { isInstallable } from '../../instances/install/isInstallable.ts'

/** Enough for all the files that there may be, and reading it takes many times as much memory. */
export const MAX_MANIFEST_SIZE = 8 * 1024 * 1024
/** All but the files, which every window gets. */
const MAX_INFO_LENGTH = 256 * 1024
/** Of a shared game. Large ones have some 20,000. */
export const MAX_FILES = 50_000

const text = (maxLength = 1024) => ({ type: 'string', maxLength })
const texts = { type: 'array', items: text(4096), maxItems: 256 }
const record = (properties: Record<string, object>) => ({ type: 'object', properties, additionalProperties: false })

// What else a manifest may hold is taken out.
const isManifest = new Ajv({ removeAdditional: true }).compile<InstanceManifest>({
  ...record({
    name: text(),
    description: text(65536),
    runtime: { type: 'object', required: ['minecraft'], additionalProperties: text() },
    mcOptions: texts,
    vmOptions: texts,
    minMemory: { type: 'number' },
    maxMemory: { type: 'number' },
    files: {
      type: 'array',
      maxItems: MAX_FILES,
      items: {
        ...record({
          path: text(4096),
          size: { type: 'integer', minimum: 0 },
          hashes: { type: 'object', additionalProperties: text(128) },
          downloads: { type: 'array', items: text(4096), maxItems: 32 },
          curseforge: record({ projectId: { type: 'integer' }, fileId: { type: 'integer' } }),
          modrinth: record({ projectId: text(), versionId: text() }),
        }),
        required: ['path', 'hashes'],
      },
    },
  }),
  required: ['name', 'runtime', 'files'],
})

/** Takes in what another player shares, for as long as it can be a game. */
export async function receiveManifest(stream: AsyncIterable<Buffer>): Promise<Buffer> {
  const chunks: Buffer[] = []
  let size = 0
  for await (const chunk of stream) {
    size += chunk.length
    if (size > MAX_MANIFEST_SIZE) throw createManifestError()
    chunks.push(chunk)
  }
  return Buffer.concat(chunks)
}

/**
 * Reads it, and leaves of it what a stranger may decide.
 * @param remoteId of the launcher that shares it, which becomes a source of every file
 */
export function readManifest(bytes: Uint8Array, remoteId: string): InstanceManifest {
  const manifest = tryParse(Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length).toString())
  if (!isManifest(manifest)) throw createManifestError()
  const { files, ...config } = manifest
  if (JSON.stringify(config).length > MAX_INFO_LENGTH) throw createManifestError()
  return { ...config, ...(limitModpackConfig(config) as typeof config), files: files.filter(isUsable).map((file) => addSource(file, remoteId)) }
}

/** Without both, nobody could tell whether the friend sent the right thing, or whether it will ever end. */
function isUsable({ path, size, hashes }: InstanceFile): boolean {
  return size !== undefined && /^[0-9a-f]{40}$/.test(hashes.sha1 ?? '') && isInstallable(path)
}

function addSource(file: InstanceFile, remoteId: string): InstanceFile {
  const downloads = file.downloads?.filter((url) => url.startsWith('https://')) ?? []
  return { ...file, downloads: [...downloads, `peer://${remoteId}/${file.path.split('/').map(encodeURIComponent).join('/')}`] }
}

function tryParse(json: string): unknown {
  try {
    return JSON.parse(json)
  } catch {
    return undefined
  }
}

const createManifestError = () => new AnyError('PeerProtocolError', 'What the other player shares is no game')
