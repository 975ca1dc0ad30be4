import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { createTestApp } from '#tests/support/createTestApp'
import { createTestFolder } from '#tests/support/folders'
import { parseGameOptions } from './gameOptions.ts'
import { InstanceOptionsService } from './InstanceOptionsService.ts'

async function createInstance(files: Record<string, string> = {}) {
  const { app, logger } = createTestApp()
  Object.assign(app, { host: { getLocale: () => 'pt-BR' } })
  const path = createTestFolder()
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(dirname(join(path, name)), { recursive: true })
    writeFileSync(join(path, name), content)
  }
  return { path, logger, service: await app.registry.getOrCreate(InstanceOptionsService) }
}

test.each<[line: string, value: unknown]>([
  ['renderDistance:12', 12],
  ['mouseSensitivity:0.5', 0.5],
  ['key_key.attack:-100', '-100'],
  ['fullscreen:false', false],
  ['lastServer:', ''],
  ['tutorialStep:truely', 'truely'],
  ['lastServer:mc.example:25565\r', 'mc.example:25565'],
  ['resourcePacks:[]', []],
  ['resourcePacks:["vanilla","file/a, b.zip","file/Bob\\u0027s.zip"]', ['vanilla', 'file/a, b.zip', "file/Bob's.zip"]],
  ['resourcePacks:[vanilla,"a, b.zip",]', ['vanilla', 'a, b.zip']],
])('the option %s is read as what it means', (line, value) => {
  const options = parseGameOptions(`version:3\n${line}\nno option\n:none`)
  expect(options).toEqual({ version: 3, [line.split(':')[0]!]: value })
})

test('a new instance starts in the language of the system, unless a mod brings options', async () => {
  const { path, service } = await createInstance()
  expect(await Promise.all([service.getGameOptions(path), service.getGameOptions(path)])).toEqual([{}, {}])
  expect(readFileSync(join(path, 'options.txt'), 'utf8')).toBe('lang:pt_BR\n')
  expect(await service.getGameOptions(path)).toEqual({ lang: 'pt_BR' })

  const modded = await createInstance({ 'config/yosbr/options.txt': '' })
  expect(await modded.service.getGameOptions(modded.path)).toEqual({})
  expect(() => readFileSync(join(modded.path, 'options.txt'))).toThrow()
})

test('resource packs are always a list', async () => {
  const { path, service, logger } = await createInstance({ 'options.txt': 'resourcePacks:broken' })
  expect(await service.getGameOptions(path)).toEqual({ resourcePacks: [] })
  expect(logger.error).toHaveBeenCalledWith(expect.objectContaining({ name: 'InvalidOptionsResourcePacks', message: 'broken' }))
})

test('the shader pack is found in the options of each shader mod', async () => {
  const { path, service } = await createInstance({
    'optionsshaders.txt': '#Sun\nshaderPack=a.zip\n',
    'config/iris.properties': '#Sun Jan 1\nenableShaders=true\nshaderPack = \\u5149\\=1.zip\n',
  })
  expect(await service.getShaderOptions(path)).toEqual({ shaderPack: 'a.zip' })
  expect(await service.getIrisShaderOptions(path)).toEqual({ enableShaders: 'true', shaderPack: '光=1.zip' })
  expect(await service.getOculusShaderOptions(path)).toEqual({})
  expect(await service.getShaderOptions(join(path, 'nowhere'))).toEqual({ shaderPack: '' })
})
