import { copyFile, mkdir, readdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Readable } from 'node:stream'
import { buffer } from 'node:stream/consumers'
import { expect, test } from 'vitest'
import { createTestApp } from '#tests/support/createTestApp'
import { createTestFolder } from '#tests/support/folders'
import { LauncherProtocolHandler } from '../protocol/LauncherProtocolHandler.ts'
import { countPixels } from './countPixels.ts'
import { ImageStorage } from './ImageStorage.ts'
import { pluginImageStorage } from './pluginImageStorage.ts'
import { pluginMediaProtocol } from './pluginMediaProtocol.ts'

const png = Buffer.from('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==', 'base64')
const svg = '<?xml version="1.0"?><svg xmlns="http://www.w3.org/2000/svg"/>'
const font = Buffer.concat([Buffer.from('wOF2'), Buffer.from([0, 1, 0, 0]), Buffer.alloc(40)])

const root = createTestFolder()
const { app } = createTestApp()
Object.assign(app, { appDataPath: root, protocol: new LauncherProtocolHandler() })
pluginMediaProtocol(app)
pluginImageStorage(app)

async function get(url: string) {
  const { status, headers, body } = await app.protocol.handle({ url })
  return { status, type: headers['content-type'], body: body && (Buffer.isBuffer(body) ? body : await buffer(body as Readable)) }
}

test('pages see pictures of this machine, and nothing else', async () => {
  const names = ['plain.png', 'with blank.png', '100%25.png', 'grün.png']
  for (const name of names) await writeFile(join(root, name), png)
  await writeFile(join(root, 'text.png'), 'secret')
  await writeFile(join(root, 'image.svg'), svg)
  await writeFile(join(root, 'font.woff2'), font)

  const show = (path: string) => get(`http://launcher/media?path=${encodeURIComponent(path)}`)
  for (const name of names) expect(await show(join(root, name))).toEqual({ status: 200, type: 'image/png', body: png })
  expect(await show(encodeURIComponent(join(root, 'with blank.png')))).toMatchObject({ status: 200 })
  expect(await show(`/${join(root, 'plain.png')}`)).toMatchObject({ status: 200 })
  for (const name of ['text.png', 'image.svg', 'font.woff2', 'missing.png', 'bad%.png', '']) {
    expect(await show(join(root, name))).toMatchObject({ status: 404 })
  }
})

test('themes show the files of their folder, fonts too, and none beside it', async () => {
  await mkdir(join(root, 'themes', 'mine'), { recursive: true })
  await writeFile(join(root, 'themes', 'mine', 'a b.woff2'), font)
  await writeFile(join(root, 'outside.png'), png)
  expect(await get('http://launcher/theme-media/mine/a%20b.woff2')).toMatchObject({ status: 200, type: 'font/woff2' })
  expect(await get('http://launcher/theme-media/%2e%2e%2foutside.png')).toMatchObject({ status: 404 })
})

test('a picture in an address is unpacked', async () => {
  expect(await get(`data:image/png;base64,${png.toString('base64')}`)).toEqual({ status: 200, type: undefined, body: png })
  expect(await get('data:text/plain,hello')).toMatchObject({ status: 404 })
})

test('an image is stored once and found under its address', async () => {
  const storage = await app.registry.get(ImageStorage)
  await copyFile(join(root, 'plain.png'), join(root, 'icon'))
  const [url, ...others] = await Promise.all([storage.addImage(png), storage.addImage(png), storage.addImage(`image://${join(root, 'icon')}`)])
  expect(others).toEqual([url, url])
  expect(await readdir(storage.root)).toEqual([url.slice(-40)])
  expect(await get(url)).toEqual({ status: 200, type: 'image/png', body: png })

  const drawing = '<!-- Made by hand -->\n<svg xmlns="http://www.w3.org/2000/svg"/>'
  for (const text of [svg, drawing]) expect(await get(await storage.addImage(Buffer.from(text)))).toMatchObject({ type: 'image/svg+xml' })
  expect(await get(`http://launcher/image/${'0'.repeat(40)}`)).toMatchObject({ status: 404 })
  await expect(storage.addImage(join(root, 'missing'))).rejects.toMatchObject({ code: 'ENOENT' })
})

/** Headers of images with 20,000 pixels in each direction, or the maximum of the format. */
const LARGE = {
  png: '89504e470d0a1a0a0000000d4948445200004e2000004e20',
  gif: '474946383961204e204e',
  bmp: `424d${'00'.repeat(16)}204e0000e0b1ffff`,
  'without losses.webp': '5249464600000000574542505650384c000000002fffffff0f',
  'with losses.webp': '52494646000000005745425056503820000000000000009d012aff3fff3f',
  'extended.webp': '524946460000000057454250565038580a00000000000000ff3f00ff3f00',
  jpg: 'ffd8ffe00004beefffffc00011084e204e20',
}

test('a picture of a few bytes that unpacks to gigabytes is not shown', async () => {
  const storage = await app.registry.get(ImageStorage)
  for (const [name, head] of Object.entries(LARGE)) {
    const content = Buffer.concat([Buffer.from(head, 'hex'), Buffer.alloc(40)])
    const path = join(root, `large.${name}`)
    await writeFile(path, content)
    for (const picture of [path, content]) expect(await countPixels(picture), name).toBeGreaterThan(2e8)
    expect(await get(`http://launcher/media?path=${encodeURIComponent(path)}`), name).toMatchObject({ status: 404 })
    expect(await get(await storage.addImage(content)), name).toMatchObject({ status: 404 })
  }
})
