import { parseJson } from '../../files/parseJson.ts'
import type { FileSystem, TextEncoding } from '../fileSystem/FileSystem.ts'
import { resolveFileSystem, type FileSystemSource } from '../fileSystem/openFileSystem.ts'
import { ResourceLocation } from './ResourceLocation.ts'

/** What a pack says of itself in `pack.mcmeta`. */
export interface PackInfo {
  /** Tells for which versions of the game the pack is made. */
  pack_format: number
  description: string | object
}

/** A file that a pack has. */
export class PackResource {
  constructor(
    private readonly pack: ResourcePack,
    readonly location: ResourceLocation,
    /** Empty for a file in an archive. */
    readonly url: string,
  ) {}

  /** The content; nothing when the file has disappeared. */
  read(): Promise<Buffer | undefined>
  read(encoding: TextEncoding): Promise<string | undefined>
  read(encoding?: TextEncoding) {
    return this.pack.load(this.location, encoding)
  }

  /** What the pack says about the file, such as how fast a texture moves. */
  readMetadata(): Promise<Record<string, any>> {
    return this.pack.loadMetadata(this.location)
  }
}

/** A resource pack, which is a folder or an archive. */
export class ResourcePack {
  constructor(readonly fs: FileSystem) {}

  /** The caller closes the pack's `fs`. */
  static async open(path: FileSystemSource | FileSystem): Promise<ResourcePack> {
    return new ResourcePack(await resolveFileSystem(path))
  }

  async info(): Promise<PackInfo> {
    const text = await this.fs.readFile('pack.mcmeta', 'utf-8').catch((cause) => {
      throw new Error('Illegal Resourcepack: Cannot find pack.mcmeta!', { cause })
    })
    const { pack } = parseJson(text)
    if (!pack) throw new Error("Illegal Resourcepack: pack.mcmeta doesn't contain the pack metadata!")
    return pack
  }

  icon(): Promise<Buffer> {
    return this.fs.readFile('pack.png')
  }

  /** The game and the mods for which the pack has something. */
  async domains(): Promise<string[]> {
    const names = await this.fs.listFiles('assets')
    const areFolders = await Promise.all(names.map((name) => this.fs.isDirectory(this.fs.join('assets', name))))
    return names.filter((_, index) => areFolders[index])
  }

  getPath(location: ResourceLocation): string {
    return ResourceLocation.getAssetsPath(location)
  }

  async has(location: ResourceLocation): Promise<boolean> {
    const path = this.getPath(location)
    // Packs and pages name files freely, but no name may lead out of the pack.
    return !path.split(/[/\\]/).includes('..') && this.fs.existsFile(path)
  }

  async load(location: ResourceLocation, encoding?: TextEncoding): Promise<any> {
    return (await this.has(location)) ? this.fs.readFile(this.getPath(location), encoding) : undefined
  }

  /** Reads "stone.png.mcmeta" beside "stone.png", or "stone.mcmeta" as some packs have it. */
  async loadMetadata({ domain, path }: ResourceLocation): Promise<Record<string, any>> {
    for (const sidecar of [`${path}.mcmeta`, path.replace(/\.[^./]*$/, '.mcmeta')]) {
      const text = await this.load(new ResourceLocation(domain, sidecar), 'utf-8')
      if (text !== undefined) return parseJson(text)
    }
    return {}
  }

  getUrl(location: ResourceLocation): string {
    return this.fs.getUrl(this.getPath(location))
  }

  async get(location: ResourceLocation): Promise<PackResource | undefined> {
    return (await this.has(location)) ? new PackResource(this, location, this.getUrl(location)) : undefined
  }
}
