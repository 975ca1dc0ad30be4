import type { BlockModel } from '#shared/services/ResourcePackPreviewService'
import { parseJson } from '../../files/parseJson.ts'
import { ResourceLocation } from './ResourceLocation.ts'
import type { PackResource } from './ResourcePack.ts'
import type { ResourcePackStack } from './ResourcePackStack.ts'

/** Reads the models of blocks and items. A model takes over what it lacks from its parent. */
export class ModelLoader {
  /** Models with all that they inherit, by the location of their files. */
  readonly models = new Map<string, BlockModel>()
  /** The textures of all models so far, by their paths as the models write them. */
  readonly textures = new Map<string, PackResource>()

  constructor(readonly loader: ResourcePackStack) {}

  /**
   * The texture that a variable of a model stands for, which may be that of another variable. Where parents leave one open
   * for their heirs, it may stand for itself.
   */
  static findRealTexturePath(model: Pick<BlockModel, 'textures'>, variable: string): string | undefined {
    const passed = new Set<string>()
    let path: string | undefined = model.textures[variable]
    while (path?.startsWith('#')) {
      if (passed.has(path)) return undefined
      passed.add(path)
      path = model.textures[path.slice(1)]
    }
    return path
  }

  /** @param folder where a model lies whose name does not tell */
  loadModel(name: string, folder = 'block'): Promise<BlockModel> {
    return this.#load(name, folder, [])
  }

  /** @param heirs the models that are being loaded and wait for this one */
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
