import { createHash } from 'node:crypto'
import { promisify } from 'node:util'
import { gunzip } from 'node:zlib'
import { checksum } from '../../files/checksum.ts'
import { replaceFile } from '../../files/replaceFile.ts'
import { FILE_STORAGE, FILE_STORAGE_MIRRORS } from '../../network/services.ts'

const unpack = promisify(gunzip)

/**
 * Downloads the latest database with project names in a language, or the English one if the language has none.
 * @param getPath returns the path for the database of a language
 * @returns language of the database to use
 */
export async function updateNameDatabase(send: typeof fetch, locale: string, isInsideRegion: boolean, getPath: (locale: string) => string): Promise<string> {
  const own = await fetchDigest(send, locale)
  const served = own ? locale : 'en'
  const digest = own ?? (await fetchDigest(send, 'en'))
  const path = getPath(served)
  if (!digest || (await checksum(path, 'sha256')) === digest) return served

  const mirrors = own && isInsideRegion ? FILE_STORAGE_MIRRORS.map((mirror) => `${mirror}/Services/TARQ/project-mapping/${locale}.sqlite.gz`) : []
  const failures: unknown[] = []
  for (const url of [...mirrors, `${getAddress(served)}.gz`]) {
    try {
      const response = await send(url)
      if (!response.ok) continue
      const content = await unpack(Buffer.from(await response.arrayBuffer()))
      if (createHash('sha256').update(content).digest('hex') !== digest) continue
      await replaceFile(path, content)
      return served
    } catch (error) {
      failures.push(error)
    }
  }
  throw new AggregateError(failures, `The names of projects in "${served}" cannot be downloaded`)
}

const getAddress = (locale: string) => `${FILE_STORAGE}/project-mapping/${locale}.sqlite`

/** Digest of a language's database; undefined if there is none. The server may then answer with a web page, and any status. */
async function fetchDigest(send: typeof fetch, locale: string): Promise<string | undefined> {
  const response = await send(`${getAddress(locale)}.sha256`)
  const text = response.ok ? (await response.text()).trim() : ''
  return /^[0-9a-f]{64}$/.test(text) ? text : undefined
}
