import type { ImageStorage } from '../../core/media/ImageStorage.ts'
import { ResourceParser } from './ResourceParser.ts'
import type { ResourceParseRequest, ResourceParseResult } from './ResourceTypeParser.ts'

/** Metadata of a mod, pack or world, with the URLs of its icons. */
export type ParsedResource = Omit<ResourceParseResult, 'icons'> & { icons: string[] }

const parser = new ResourceParser()

/** Reads the metadata of a file. Stores its icons in the worker thread, as hundreds of them would block the main process. */
export async function parseResource(request: ResourceParseRequest, images: ImageStorage): Promise<ParsedResource> {
  const { icons, ...result } = await parser.parse(request)
  const addresses = await Promise.all(icons.map((icon) => images.addImage(icon).catch(() => undefined)))
  return { ...result, icons: addresses.filter((address) => address !== undefined) }
}
