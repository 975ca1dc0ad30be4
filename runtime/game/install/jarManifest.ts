import { InternalError } from '#shared/exceptions/AnyError'
import { filterEntries, open, readEntry } from '../../files/zip.ts'

interface JarManifest {
  /** Main class, if the jar is a program. */
  mainClass?: string
  /** Paths of other jars that this jar needs, relative to its folder. */
  classPath: string[]
}

export function parseManifest(content: Buffer): JarManifest {
  // The format breaks lines after 72 bytes, even within a character, and continues them after a space.
  const unfolded = content.toString('latin1').replace(/\r\n?/g, '\n').replaceAll('\n ', '')
  const [main = ''] = Buffer.from(unfolded, 'latin1').toString('utf8').split('\n\n')
  const find = (name: string) => new RegExp(`^${name}:(.*)$`, 'im').exec(main)?.[1]!.trim()
  return { mainClass: find('Main-Class') || undefined, classPath: find('Class-Path')?.split(' ').filter(Boolean) ?? [] }
}

export async function readManifest(jarPath: string): Promise<JarManifest> {
  try {
    const zip = await open(jarPath)
    try {
      const [entry] = await filterEntries(zip, ['META-INF/MANIFEST.MF'])
      return entry ? parseManifest(await readEntry(zip, entry)) : { classPath: [] }
    } finally {
      zip.close()
    }
  } catch (cause) {
    throw new InternalError('PostProcessBadJarError', `Fail to post process bad jar: ${jarPath}`, { cause }, { jarPath })
  }
}

/** Returns the main class of a program's jar. Throws if it has none. */
export async function findMainClass(jarPath: string): Promise<string> {
  const { mainClass } = await readManifest(jarPath)
  if (mainClass) return mainClass
  throw new InternalError('PostProcessNoMainClassError', `Fail to post process bad jar without main class: ${jarPath}`, undefined, { jarPath })
}
