import type { BlockModel } from '#shared/services/ResourcePackPreviewService'
import { parseJson } from '../../files/parseJson.ts'
import { ResourceLocation } from './ResourceLocation.ts'
import type { PackResource } from './ResourcePack.ts'
import type { ResourcePackStack } from './ResourcePackStack.ts'

/** Loads the 3D models of blocks and items from resource packs. A model inherits from its parent what it lacks. */
export class ModelLoader {
  /** Models with everything that they inherit, by the location of their files. */
  readonly models = new Map<string, BlockModel>()
  /** The textures of all loaded models, by their paths as the models write them. */
  readonly textures = new Map<string, PackResource>()

  constructor(readonly loader: ResourcePackStack) {}

  /**
   * Returns the path of the texture for a variable of a model. A variable may refer to another. The result is undefined if it refers
   * to itself, because a parent leaves it to its children, or if its value is no text.
   */
  static findRealTexturePath(model: Pick<BlockModel, 'textures'>, variable: string): string | undefined {
    const passed = new Set<string>()
    let path: unknown = model.textures[variable]
    while (typeof path === 'string' && !passed.has(path)) {
      if (!path.startsWith('#')) return path
      passed.add(path)
      path = model.textures[path.slice(1)]
    }
    return undefined
  }

  /** @param folder folder of the model, which is added if the name does not begin with it */
  loadModel(name: string, folder = 'block'): Promise<BlockModel> {
    return this.#load(name, folder, [])
  }

  /** @param heirs the models that are being loaded and inherit from this one, to detect a loop */
  async #load(name: string, folder: string, heirs: string[]): Promise<BlockModel> {
    const location = ResourceLocation.ofModelPath(ResourceLocation.deconstruct(name, folder))
    const key = location.toString()
    const known = this.models.get(key)
    if (known) return known
    if (heirs.includes(key)) throw new Error(`Model ${name} (${key}) is a parent of itself`)

    const text = await (await this.loader.get(location))?.read('utf-8')
    if (text === undefined) throw new Error(`Model ${name} (${key}) not found`)
    const { parent: parentName, ...own } = parseJson(text)
    const parent = parentName ? await this.#load(parentName, '', [...heirs, key]) : undefined
    const model = inherit(own, parent)
    await this.#findTextures(model)
    this.models.set(key, model)
    return model
  }

  async #findTextures(model: BlockModel) {
    for (const variable of Object.keys(model.textures)) {
      const path = ModelLoader.findRealTexturePath(model, variable)
      const texture = path && (await this.loader.get(ResourceLocation.ofTexturePath(path)))
      if (texture) this.textures.set(path, texture)
    }
  }
}

function inherit(own: Partial<BlockModel>, parent?: BlockModel): BlockModel {
  const model: BlockModel = {
    ...own,
    ambientocclusion: own.ambientocclusion === true || parent?.ambientocclusion === true,
    overrides: own.overrides ?? parent?.overrides ?? [],
    textures: { ...parent?.textures, ...own.textures },
  }
  model.elements ??= parent?.elements
  model.display ??= parent?.display
  return model
}
