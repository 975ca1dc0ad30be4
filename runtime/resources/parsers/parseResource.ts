import type { ImageStorage } from '../../core/media/ImageStorage.ts'
import { ResourceParser } from './ResourceParser.ts'
import type { ResourceParseRequest, ResourceParseResult } from './ResourceTypeParser.ts'

/** Contains the URLs of the icons. */
export type ParsedResource = Omit<ResourceParseResult, 'icons'> & { icons: string[] }

const parser = new ResourceParser()

/** Stores the icons right in the worker thread: passing hundreds of them to the main process would block it. */
export async function parseResource(request: ResourceParseRequest, images: ImageStorage): Promise<ParsedResource> {
  const { icons, ...result } = await parser.parse(request)
  const addresses = await Promise.all(icons.map((icon) => images.addImage(icon).catch(() => undefined)))
  return { ...result, icons: addresses.filter((address) => address !== undefined) }
}
