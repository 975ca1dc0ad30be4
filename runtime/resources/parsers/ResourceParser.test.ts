import { writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { beforeAll, expect, test } from 'vitest'
import { createArchive } from '#tests/support/createArchive'
import { createTestFolder } from '#tests/support/folders'
import { compileJava } from '#tests/world/jars'
import type { FileSystem } from '../../formats/fileSystem/FileSystem.ts'
import { createNestedReader } from './readInside.ts'
import { ResourceParser } from './ResourceParser.ts'

type Files = Parameters<typeof createArchive>[0]

/** Java sources of the test's mods, and of those parts of the mod loaders that they need to compile. */
const sources = {
  'net/minecraftforge/fml/common/Mod':
    '@java.lang.annotation.Retention(java.lang.annotation.RetentionPolicy.RUNTIME) public @interface Mod { String modid(); String name() default ""; String version() default ""; String acceptedMinecraftVersions() default ""; boolean clientSideOnly() default false; }',
  'cpw/mods/fml/common/Mod':
    '@java.lang.annotation.Retention(java.lang.annotation.RetentionPolicy.RUNTIME) public @interface Mod { String value(); String version(); }',
  'net/minecraftforge/fml/common/DummyModContainer': 'public class DummyModContainer { protected String modId, name, version; }',
  'net/minecraftforge/fml/relauncher/IFMLLoadingPlugin':
    'public interface IFMLLoadingPlugin { @java.lang.annotation.Retention(java.lang.annotation.RetentionPolicy.RUNTIME) @interface MCVersion { String value(); } }',
  'annotated/Main':
    '@net.minecraftforge.fml.common.Mod(modid = "annotated", name = "Annotated", version = "1.2", acceptedMinecraftVersions = "[1.12,1.13)", clientSideOnly = true) public class Main {}',
  'several/Addon': '@net.minecraftforge.fml.common.Mod(modid = "addon", name = "Addon", version = "1.0.0") public class Addon {}',
  'several/Core': 'public class Core extends net.minecraftforge.fml.common.DummyModContainer { public Core() { modId = "several-core"; version = "2"; } }',
  'several/Main': '@net.minecraftforge.fml.common.Mod(modid = "several", name = "Several", version = "4.1") public class Main {}',
  'modest/Main': '@net.minecraftforge.fml.common.Mod(modid = "modest", name = "modest", version = "1") public class Main {}',
  'oldest/Main': '@cpw.mods.fml.common.Mod(value = "oldest", version = "0.1") public class Main {}',
  'container/Main':
    'public class Main extends net.minecraftforge.fml.common.DummyModContainer { public Main() { modId = "container"; version = "3"; name = "Container"; } }',
  'constants/Reference': 'public class Reference { public static final String MOD_ID = "constants", VERSION = "4"; static final int NAME = 5; }',
  'constants/Main': 'public class Main { void init(net.minecraftforge.fml.common.Mod mod) {} }',
  'core/FooPlugin':
    '@net.minecraftforge.fml.relauncher.IFMLLoadingPlugin.MCVersion("1.12.2") public class FooPlugin implements net.minecraftforge.fml.relauncher.IFMLLoadingPlugin {}',
  'nameless/Main': 'public class Main { void init(net.minecraftforge.fml.common.Mod mod) {} }',
  'plain/Main': 'public class Main {}',
  'net/optifine/Config': 'public class Config { static final String OF_NAME = "OptiFine", MC_VERSION = "1.20.1", OF_EDITION = "HD_U", OF_RELEASE = "I6"; }',
}

const folder = createTestFolder()
let classes: Files

beforeAll(async () => {
  const texts = Object.entries(sources).map(([name, code]) => [`${name}.java`, `package ${dirname(name).replaceAll('/', '.')};\n${code}`])
  classes = await compileJava(undefined, Object.fromEntries(texts))
})

const compiled = (name: string): Files => Object.fromEntries(Object.entries(classes).filter(([path]) => dirname(path) === name))

const png = Buffer.from('89504e470d0a1a0a00', 'hex')
const manifest = 'Manifest-Version: 1.0\r\nImplementation-Version: 1.2.3\r\n'
const modsToml = (id: string, more = '') =>
  `modLoader="javafml"\nloaderVersion="[47,)"\nauthors="Ann"\n[[mods]]\nmodId="${id}"\nversion="\${file.jarVersion}"\ndisplayName="Toml"\nlogoFile="logo.png"\n${more}`
const minecraft = (id: string) => `[[dependencies.${id}]]\nmodId="minecraft"\nversionRange="[1.20,)"\nmandatory=true\n`

async function parse(name: string, files: Files, domain: Parameters<ResourceParser['parse']>[0]['domain'] = 'mods') {
  const path = join(folder, name)
  await writeFile(path, await createArchive(files))
  return new ResourceParser().parse({ path, fileType: 'zip', domain })
}

test.each<[string, string, Files, object]>([
  [
    'today, with several mods',
    '',
    { 'META-INF/mods.toml': modsToml('toml', `${minecraft('toml')}[[mods]]\nmodId="second"\nversion="2"`), 'META-INF/MANIFEST.MF': manifest, 'logo.png': png },
    {
      name: 'Toml-1.2.3',
      uris: ['forge:toml:1.2.3', 'forge:second:2'],
      icons: [png],
      metadata: { forge: { modid: 'toml', version: '1.2.3', acceptMinecraft: '[1.20,)', acceptForge: '[*]', authors: ['Ann'] } },
    },
  ],
  [
    'whose only mod has its logo and its dependencies at the top of the list',
    '',
    { 'META-INF/mods.toml': `logoFile="logo.png"\n[[mods]]\nmodId="only"\n[[dependencies]]\nmodId="library"`, 'logo.png': png },
    { icons: [png], metadata: { forge: { modsToml: [{ dependencies: [{ modId: 'library' }] }] } } },
  ],
  [
    'from 1.12, where the annotation completes the list',
    'annotated',
    { 'mcmod.info': '\ufeff{"modListVersion":2,"modList":[{"modid":"annotated","name":"List","description":"two\r\n\tlines","mcversion":"1.12.2"}]}' },
    {
      name: 'Annotated-1.2',
      uris: ['forge:annotated:', 'forge:annotated:1.2'],
      metadata: { forge: { acceptMinecraft: '[1.12,1.13)', description: 'two lines', modAnnotations: [{ clientSideOnly: true, useMetadata: true }] } },
    },
  ],
  [
    'of which one class comes before the main one',
    'several',
    { 'mcmod.info': [{ modid: 'several', version: '${version}' }, { modid: 'addon' }] },
    { name: 'Several-4.1', metadata: { forge: { modid: 'several', version: '4.1', modContainers: [{ modid: 'several-core', version: '2' }] } } },
  ],
  ['whose annotation has the id for a name', 'modest', { 'mcmod.info': [{ modid: 'modest', name: 'Modest Mod' }] }, { name: 'Modest Mod-1' }],
  ['with its annotation alone', 'oldest', {}, { name: 'oldest-0.1', uris: ['forge:oldest:0.1'], metadata: { forge: { modid: 'oldest' } } }],
  ['whose list is no JSON', 'oldest', { 'mcmod.info': '[{', 'cccmod.info': '[{"modid":"other"}]' }, { uris: ['forge:oldest:0.1'] }],
  ['with a container that sets its fields', 'container', {}, { name: 'Container-3', metadata: { forge: { modAnnotations: [{ useMetadata: false }] } } }],
  ['with constants that have telling names', 'constants', {}, { name: 'constants-4', uris: ['forge:constants:4'] }],
  ['that changes the game at its start', 'core', {}, { name: 'Foo', metadata: { forge: { modid: 'Foo', acceptMinecraft: '[1.12.2]' } } }],
  ['that only uses the loader', 'nameless', {}, { name: 'mod', metadata: { forge: { modid: 'mod', usedForgePackage: true } } }],
  [
    'that its manifest names',
    'plain',
    { 'META-INF/MANIFEST.MF': 'TweakName: tweak\nTweakVersion: 2\nUrl: http://host:80/', 'META-INF/x': '' },
    { name: 'tweak-2', uris: ['forge:tweak:2'], metadata: { forge: { manifest: { Url: 'http://host:80/' } } } },
  ],
  [
    'OptiFine',
    'net/optifine',
    { 'META-INF/mods.toml': modsToml('optifine') },
    {
      uris: ['forge:optifine:${file.jarVersion}', 'forge:OptiFine:HD_U_I6'],
      metadata: {
        forge: {
          modid: 'OptiFine',
          version: 'HD_U_I6',
          modsToml: [{ dependencies: [{ modId: 'minecraft', versionRange: '[1.20.1]' }, { versionRange: '[47,)' }] }],
        },
      },
    },
  ],
])('a mod for Forge %s', async (_era, packageName, files, expected) => {
  const result = await parse('mod.jar', { ...files, ...(packageName && compiled(packageName)) })
  expect(result).toMatchObject(expected)
})

test('a mod for another loader is none for Forge because it knows Forge', async () => {
  const known = compiled('nameless')
  const fabric = await parse('fabric.jar', { ...known, 'fabric.mod.json': { id: 'a', version: '1' } })
  expect(Object.keys(fabric.metadata)).toEqual(['fabric'])
  const neoforge = await parse('neo.jar', { ...known, 'META-INF/neoforge.mods.toml': modsToml('neo'), 'META-INF/MANIFEST.MF': manifest })
  expect(neoforge).toMatchObject({ uris: ['neoforge:neo:1.2.3'], metadata: { neoforge: { modid: 'neo', children: [] } } })
  expect(Object.keys(neoforge.metadata)).toEqual(['neoforge'])
  expect(await parse('plain.jar', compiled('plain'))).toEqual({ name: 'plain.jar', metadata: {}, uris: [], icons: [] })
})

test.each([
  ['forge', 'META-INF/mods.toml'],
  ['neoforge', 'META-INF/neoforge.mods.toml'],
  ['forge', 'no list of its own'],
  ['quilt', 'quilt.mod.json'],
] as const)('a jar for %s with %s tells which mods it carries, and what they need', async (loader, list) => {
  const deep = await createArchive({
    'quilt.mod.json': { quilt_loader: { id: 'deep', version: '2', provides: ['group:alias'], depends: [{ id: 'group:need' }] } },
  })
  const library = await createArchive({
    'META-INF/mods.toml': modsToml('library', minecraft('library')),
    'META-INF/MANIFEST.MF': manifest,
    'jars/deep.jar': deep,
  })
  const own = loader === 'quilt' ? { quilt_loader: { id: 'outer' } } : modsToml('outer')
  const { metadata } = await parse('outer.jar', { [list]: own, 'META-INF/jarjar/broken.jar': 'none', 'META-INF/jarjar/library.jar': library })
  expect(metadata[loader]).toMatchObject({
    carriedMods: [
      { modid: 'library', version: '1.2.3' },
      { modid: 'deep', version: '2' },
      { modid: 'alias', version: '2' },
    ],
    carriedNeeds: ['minecraft', 'need'],
  })
})

test('mods of the other loaders', async () => {
  const nested = await createArchive({ 'fabric.mod.json': { id: 'inner', version: '2' } })
  const jars = ['inner.jar', 'none.jar', 'missing.jar'].map((file) => ({ file }))
  const both = {
    'fabric.mod.json': '{"id":"outer",\r\n"icon":"a.png","jars":' + JSON.stringify(jars) + '}',
    'inner.jar': nested,
    'none.jar': 'none',
    'a.png': png,
    'META-INF/mods.toml': modsToml('toml'),
  }
  expect(await parse('both.jar', both)).toMatchObject({
    name: 'outer-0.0.0',
    metadata: { fabric: [{ id: 'outer' }, { id: 'inner' }], forge: { modid: 'toml' } },
    icons: [png],
  })
  const icon = { 128: 'large.png', 16: 'small.png' }
  const quilt = { quilt_loader: { id: 'q', version: '1', metadata: { name: 'Quilted', icon } } }
  expect(await parse('quilt.jar', { 'quilt.mod.json': quilt, 'large.png': png, 'small.png': 'none' })).toMatchObject({
    name: 'Quilted-1',
    uris: ['quilt:q:1'],
    icons: [png],
  })
  expect(await parse('a.litemod', { 'litemod.json': '{"name":"lite","mcversion":"1.12.2","revision":"7"}' })).toMatchObject({
    name: 'lite-1.12.2-1.12.2:7-7',
    uris: ['liteloader:lite:1.12.2:7'],
  })
})

test('packs, worlds and files of unknown kind', async () => {
  const pack = { 'pack.mcmeta': '\ufeff{"pack":{"pack_format":15,"description":"x"}}', 'pack.png': png }
  expect(await parse('pack.zip', pack, 'resourcepacks')).toMatchObject({ metadata: { resourcepack: { pack_format: 15 } }, icons: [png] })
  const shader = await parse('shader.zip', { 'shaders/shaders.properties': '' }, 'shaderpacks')
  expect(shader).toEqual({ name: 'shader.zip', metadata: { shaderpack: {} }, uris: [], icons: [] })
  expect((await parse('pack.unknown', { ...pack, 'shaders/shaders.properties': '' }, 'unclassified')).metadata).toHaveProperty('shaderpack')
  expect((await parse('pack.mrpack', pack, 'modpacks')).metadata).toEqual({})
})

test('a small archive that unpacks to more than there is memory says nothing, and does no harm', async () => {
  const bomb = Buffer.alloc(20 * 1024 * 1024, ' ')
  const { metadata, icons } = await parse('bomb.jar', { 'fabric.mod.json': bomb, 'META-INF/mods.toml': modsToml('toml'), 'logo.png': bomb })
  expect(Object.keys(metadata)).toEqual(['forge'])
  expect(icons).toEqual([])
  const large = Buffer.from('89504e470d0a1a0a0000000d4948445200004e2000004e20', 'hex')
  expect(await parse('large.zip', { 'pack.mcmeta': { pack: { pack_format: 15 } }, 'pack.png': large }, 'resourcepacks')).toMatchObject({ icons: [] })
})

test('a jar that another one names again and again is not unpacked without end', async () => {
  const jar = Buffer.allocUnsafe(60 * 1024 * 1024)
  const readNested = createNestedReader()
  const read = () => readNested({ getSize: async () => jar.length, readFile: async () => jar } as unknown as FileSystem, 'a.jar')
  for (let count = 0; count < 5; count++) await read()
  await expect(read()).rejects.toMatchObject({ name: 'FileTooLargeError' })
})

test('of a file that says more of itself than any has to, the longest parts are left out', async () => {
  const long = { custom: Array(100_000).fill([]), license: 'x'.repeat(1_000_000) }
  const inner = await createArchive({ 'fabric.mod.json': { id: 'inner', version: '2', ...long } })
  const mod = { id: 'outer', version: '1', name: 'Outer', depends: { minecraft: '1.20' }, ...long }
  const { name, metadata } = await parse('long.jar', { 'fabric.mod.json': { ...mod, jars: [{ file: 'inner.jar' }] }, 'inner.jar': inner })
  expect([name, metadata.fabric]).toMatchObject(['Outer-1', [{ id: 'outer', depends: { minecraft: '1.20' } }, { id: 'inner' }]])
  const names = Array.from({ length: 300 }, (_, index) => `m${index}`)
  const others = await Promise.all(
    names.map(async (id) => [`${id}.jar`, await createArchive({ 'fabric.mod.json': { id, version: '1', custom: Array(100).fill(id) } })]),
  )
  const carrier = await parse('many.jar', {
    'fabric.mod.json': { id: 'many', version: '1', jars: names.map((id) => ({ file: `${id}.jar` })) },
    ...Object.fromEntries(others),
  })
  expect((carrier.metadata.fabric as { id: string }[]).map(({ id }) => id)).toEqual(['many', ...names])
  const quilt = { quilt_loader: { id: 'quilted', version: '1', metadata: { name: 'Quilted' }, ...long } }
  expect(await parse('quilt.jar', { 'quilt.mod.json': quilt })).toMatchObject({ name: 'Quilted-1', uris: ['quilt:quilted:1'] })
  const pack = await parse('pack.zip', { 'pack.mcmeta': { pack: { pack_format: 15, description: long.custom } } }, 'resourcepacks')
  for (const each of [metadata, pack.metadata]) expect(JSON.stringify(each).length).toBeLessThan(400_000)
  expect(pack.metadata.resourcepack).toMatchObject({ pack_format: 15 })
})

test.each([
  ['InvalidZipFileError', 'text.zip', Buffer.from('hello')],
  ['FileNotFoundError', 'missing.zip', undefined],
])('a file that cannot be opened is a %s', async (name, file, content) => {
  if (content) await writeFile(join(folder, file), content)
  const parsing = new ResourceParser().parse({ path: join(folder, file), fileType: '', domain: 'resourcepacks' })
  await expect(parsing).rejects.toMatchObject({ name })
})
