import type { ImageStorage } from '../../core/media/ImageStorage.ts'
import { ResourceParser } from './ResourceParser.ts'
import type { ResourceParseRequest, ResourceParseResult } from './ResourceTypeParser.ts'

/** Metadata of a file, with the URLs of its icons. */
export type ParsedResource = Omit<ResourceParseResult, 'icons'> & { icons: string[] }

const parser = new ResourceParser()

/** Parses a file. Stores its icons in the worker thread, as hundreds of them would block the main process. */
export async function parseResource(request: ResourceParseRequest, images: ImageStorage): Promise<ParsedResource> {
  const { icons, ...result } = await parser.parse(request)
  const addresses = await Promise.all(icons.map((icon) => images.addImage(icon).catch(() => undefined)))
  return { ...result, icons: addresses.filter((address) => address !== undefined) }
}
