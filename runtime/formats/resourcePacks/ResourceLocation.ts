/** The name of a file in resource packs, such as "minecraft:textures/block/stone.png". */
export class ResourceLocation {
  constructor(
    /** The game or mod to which the file belongs. */
    readonly domain: string,
    readonly path: string,
  ) {}

  /** @param prefix folder of the file, which is added if the path does not begin with it */
  static deconstruct(text: string, prefix = ''): ResourceLocation {
    const [first, second] = text.split(':')
    const path = second ?? first
    const folder = !prefix || prefix.endsWith('/') ? prefix : `${prefix}/`
    return new ResourceLocation((second !== undefined && first) || 'minecraft', path.startsWith(folder) ? path : folder + path)
  }

  static fromPath(name: ResourceLocation | string) {
    return ResourceLocation.deconstruct(String(name))
  }

  static ofTexturePath(name: ResourceLocation | string) {
    return ResourceLocation.fromPath(name).#in('textures', 'png')
  }

  static ofModelPath(name: ResourceLocation | string) {
    return ResourceLocation.fromPath(name).#in('models', 'json')
  }

  static ofBlockModelPath(name: ResourceLocation | string) {
    return ResourceLocation.deconstruct(String(name), 'block/').#in('models', 'json')
  }

  static ofItemModelPath(name: ResourceLocation | string) {
    return ResourceLocation.deconstruct(String(name), 'item/').#in('models', 'json')
  }

  static ofBlockStatePath(name: ResourceLocation | string) {
    return ResourceLocation.fromPath(name).#in('blockstates', 'json')
  }

  /** Path of the file in a resource pack. */
  static getAssetsPath(name: ResourceLocation | string) {
    const { domain, path } = ResourceLocation.fromPath(name)
    return `assets/${domain}/${path}`
  }

  toString() {
    return `${this.domain}:${this.path}`
  }

  #in(folder: string, extension: string) {
    return new ResourceLocation(this.domain, `${folder}/${this.path}.${extension}`)
  }
}
