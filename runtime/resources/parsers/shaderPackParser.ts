/*
 * Recognizes a shader pack by its shaders/shaders.properties alone: parsing rejects without that
 * file, and otherwise gives empty metadata.
 */
import type { ResourceTypeParser } from './ResourceTypeParser.ts'

export const shaderPackParser: ResourceTypeParser<'shaderpack'> = {
  type: 'shaderpack',
  domain: 'shaderpacks',
  ext: '.zip',
  async parseMetadata(files) {
    if (await files.missingFile('shaders/shaders.properties')) throw new Error()
    return {}
  },
  parseIcon: async () => undefined,
  getSuggestedName: () => '',
  getUri: () => [],
}
