/*
 * Checks the parsing of shader options: a value keeps its later "=" signs, and `shaderPack` is set
 * even for empty text.
 */
import { expect, test } from 'vitest'
import { parseShaderOptions } from './shaderOptions.ts'

test('shader options are read without comments, the last of each name', () => {
  const options = parseShaderOptions('#comment\r\n\r\nnormalMapEnabled=true\nshaderPack=a=b.zip\nnormalMapEnabled=false\n')
  expect(options).toEqual({ normalMapEnabled: 'false', shaderPack: 'a=b.zip' })
  expect(parseShaderOptions('')).toEqual({ shaderPack: '' })
})
