import { expect, test } from 'vitest'
import { parseShaderOptions, stringifyShaderOptions } from './shaderOptions.ts'

test('shader options survive reading and writing', () => {
  const options = parseShaderOptions('#comment\r\n\r\nnormalMapEnabled=true\nshaderPack=a=b.zip\nnormalMapEnabled=false\n')
  expect(options).toEqual({ normalMapEnabled: 'false', shaderPack: 'a=b.zip' })
  expect(stringifyShaderOptions(options)).toBe('normalMapEnabled=false\nshaderPack=a=b.zip\n')
  expect(parseShaderOptions('')).toEqual({ shaderPack: '' })
})
