import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { request } from 'undici'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { json } from './answer.ts'
import { World } from './World.ts'

let world: World

beforeAll(async () => {
  world = await World.start()
  world.offer('https://files.example/file', '0123456789')
  world.on('api.example', ({ method, body }) => json({ method, body: body.toString() }))
})

afterAll(async () => {
  await world.close()
})

const get = async (url: string, headers = {}) => {
  const { statusCode, body } = await request(url, { dispatcher: world.dispatcher, headers })
  return [statusCode, await body.text()]
}

test('answers hosts by name, over TLS and plainly', async () => {
  expect(await get('https://files.example/file')).toEqual([200, '0123456789'])
  expect(await get('http://api.example/')).toEqual([200, '{"method":"GET","body":""}'])
  expect(await get('https://files.example/other')).toEqual([404, 'Nothing at https://files.example/other'])
  const { body } = await request('https://api.example/', { dispatcher: world.dispatcher, method: 'POST', body: 'hello' })
  expect(await body.json()).toEqual({ method: 'POST', body: 'hello' })
  expect(world.requests.at(-1)).toMatchObject({ method: 'POST', url: { href: 'https://api.example/' } })
})

test('answers only the part that is asked for', async () => {
  expect(await get('https://files.example/file', { range: 'bytes=2-4' })).toEqual([206, '234'])
  expect(await get('https://files.example/file', { range: 'bytes=8-' })).toEqual([206, '89'])
  expect(await get('https://files.example/file', { range: 'bytes=-3' })).toEqual([206, '789'])
  expect((await get('https://files.example/file', { range: 'bytes=10-' }))[0]).toBe(416)
})

test('breaks off, fails and knows no other hosts', async () => {
  world.disturb(/files\.example/, { cutAfter: 4 }, 1).disturb(/files\.example/, { status: 503 }, 1)
  await expect(get('https://files.example/file')).rejects.toThrow()
  expect((await get('https://files.example/file'))[0]).toBe(503)
  expect((await get('https://files.example/file'))[0]).toBe(200)
  await expect(get('https://nowhere.example/')).rejects.toThrow()
  expect(world.missingHosts).toEqual(['nowhere.example'])
})

test('serves ordinary programs that trust its certificate', async () => {
  const trust = ['--proxy', world.proxy, '--cacert', world.certificate]
  const { stdout } = await promisify(execFile)('curl', ['-s', ...trust, 'https://files.example/file'])
  expect(stdout).toBe('0123456789')
})
