import { parseJson } from '../../files/parseJson.ts'
import type { FileSystem, TextEncoding } from '../fileSystem/FileSystem.ts'
import { resolveFileSystem, type FileSystemSource } from '../fileSystem/openFileSystem.ts'
import { ResourceLocation } from './ResourceLocation.ts'

export interface PackInfo {
  /** Number that tells for which versions of the game the resource pack was made. */
  pack_format: number
  description: string | object
}

export class PackResource {
  constructor(
    private readonly pack: ResourcePack,
    readonly location: ResourceLocation,
    /** URL from which pages can load the file; empty for a file in an archive. */
    readonly url: string,
  ) {}

  /** Content of the file; undefined if it no longer exists. */
  read(): Promise<Buffer | undefined>
  read(encoding: TextEncoding): Promise<string | undefined>
  read(encoding?: TextEncoding) {
    return this.pack.load(this.location, encoding)
  }

  /** Returns the resource pack's metadata of the file, such as the speed of an animated texture. */
  readMetadata(): Promise<Record<string, any>> {
    return this.pack.loadMetadata(this.location)
  }
}

export class ResourcePack {
  constructor(readonly fs: FileSystem) {}

  /** Opens a resource pack. The caller has to close its `fs`. */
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

  /** Returns the names of the game and the mods for which the resource pack has files. */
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
    // The names come from packs and pages, and must not lead out of the pack.
    return !path.split(/[/\\]/).includes('..') && this.fs.existsFile(path)
  }

  async load(location: ResourceLocation, encoding?: TextEncoding): Promise<any> {
    return (await this.has(location)) ? this.fs.readFile(this.getPath(location), encoding) : undefined
  }

  /** Reads a file's metadata: "stone.png.mcmeta" for "stone.png", or "stone.mcmeta", which some packs have instead. */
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
