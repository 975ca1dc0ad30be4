import { expect, test, vi } from 'vitest'
import { createMetadataReader, getApiSets, getForgeMavens, getInstallMirrors, getMappingUrls, shouldOverrideApiSet } from './mirrors.ts'
import { joinUrl, replaceHost } from './urls.ts'

const bmcl = { name: 'bmcl', url: 'https://bmcl.test' }
const other = { name: 'other', url: 'http://other.test:8080/base' }
const settings = (apiSetsPreference: string, ...apiSets: (typeof bmcl)[]) => ({ apiSetsPreference, apiSets })

test('addresses are joined with one slash, and moved to another host', () => {
  const joined = ['https://a/b', 'https://a/b/'].flatMap((base) => ['c', '/c'].map((path) => joinUrl(base, path)))
  expect(new Set(joined)).toEqual(new Set(['https://a/b/c']))
  expect(replaceHost('https://game.test/v1/a.json?b=c', other.url)).toBe('https://other.test:8080/v1/a.json?b=c')
})

test.each([
  ['', false, false],
  ['', true, true],
  ['mojang', true, false],
  ['bmcl', false, true],
  ['gone', false, true],
])('with the preference "%s", and the network inside China or not (%s), mirrors come first: %s', (preference, inside, expected) => {
  expect(shouldOverrideApiSet(settings(preference), inside)).toBe(expected)
})

test('the preferred mirror is the first; one that is gone changes nothing', () => {
  expect(getApiSets(settings('other', bmcl, other))).toEqual([other, bmcl])
  expect(getApiSets(settings('gone', bmcl, other))).toEqual([bmcl, other])
})

test('the files of the game come from the official servers, mirrors help out', () => {
  const mirrors = getInstallMirrors(settings('', bmcl, other), false)
  expect(mirrors.json({ url: 'https://meta.test/1.20.json' })).toEqual([
    'https://meta.test/1.20.json',
    'https://bmcl.test/1.20.json',
    'https://other.test:8080/1.20.json',
  ])
  expect(mirrors.assetsHost.slice(1)).toEqual(['https://bmcl.test/assets', 'http://other.test:8080/base/assets'])
  expect(mirrors.client({ downloads: {} })).toEqual([])
  expect(getInstallMirrors(settings(''), true).json({ url: 'https://meta.test/a' })).toEqual(['https://meta.test/a'])
})

test('a preferred mirror has several chances before the official server is asked', () => {
  const { json, libraryHost } = getInstallMirrors(settings('bmcl', bmcl), false)
  const mirrored = 'https://bmcl.test/a.json'
  expect(json({ url: 'https://meta.test/a.json' })).toEqual([mirrored, mirrored, mirrored, mirrored, 'https://meta.test/a.json'])

  const urls = (name: string) => {
    const download = { url: `https://own.test/${name}`, path: name, sha1: '', size: 0 }
    return [...new Set(libraryHost({ name, path: name, download }))].map((url) => new URL(url).hostname)
  }
  expect(urls('com.mojang:brigadier')).toEqual(['bmcl.test', 'own.test'])
  expect(urls('net.minecraftforge:forge')).toEqual(['bmcl.test', 'own.test', 'maven.minecraftforge.net'])
  expect(urls('org.ow2.asm:asm')).toEqual(['bmcl.test', 'own.test', 'maven.minecraftforge.net'])
})

test('Forge and the names of the code have their own order', () => {
  expect(getForgeMavens(settings('bmcl', bmcl), false)).toEqual(['https://bmcl.test/maven', 'https://maven.minecraftforge.net/'])
  expect(getMappingUrls(settings('', bmcl), false, 'https://own.test/map')).toEqual(['https://own.test/map', 'https://bmcl.test/map'])
})

test('the metadata of loaders comes from whoever answers well first', async () => {
  const send = vi.fn(async (url: string) => Response.json(url.startsWith('https://bmcl') ? { mainClass: url } : { error: 'Sign in' }))
  const get = createMetadataReader(send as never, settings('', bmcl, other), '/fabric-meta')
  expect(await get('https://meta.fabric.test/v2/versions?limit=1')).toEqual({ mainClass: 'https://bmcl.test/fabric-meta/v2/versions?limit=1' })
  expect(send.mock.calls.map(([url]) => url)).toContain('https://other.test:8080/base/fabric-meta/v2/versions?limit=1')
  send.mockImplementation(async () => new Response('', { status: 404 }))
  await expect(get('https://meta.fabric.test/a')).rejects.toMatchObject({
    errors: expect.arrayContaining([expect.objectContaining({ message: 'Failed to fetch https://meta.fabric.test/a', statusCode: 404 })]),
  })
})
