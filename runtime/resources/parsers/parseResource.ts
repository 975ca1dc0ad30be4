import type { ImageStorage } from '../../core/media/ImageStorage.ts'
import { ResourceParser } from './ResourceParser.ts'
import type { ResourceParseRequest, ResourceParseResult } from './ResourceTypeParser.ts'

/** What a file says of itself, with the addresses of its icons. */
export type ParsedResource = Omit<ResourceParseResult, 'icons'> & { icons: string[] }

const parser = new ResourceParser()

/** Reads a file and stores its icons at once. To pass hundreds of them on to the main process would hold it up. */
export async function parseResource(request: ResourceParseRequest, images: ImageStorage): Promise<ParsedResource> {
  const { icons, ...result } = await parser.parse(request)
  const addresses = await Promise.all(icons.map((icon) => images.addImage(icon).catch(() => undefined)))
  return { ...result, icons: addresses.filter((address) => address !== undefined) }
}
