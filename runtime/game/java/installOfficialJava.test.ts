/*
 * Tests the choice of a runtime for a system and the order in which servers are asked for the
 * list, with a stubbed fetch instead of a network.
 */
import { expect, test, vi } from 'vitest'
import { getOfficialJavaManifest, resolveTargetPlatform } from './installOfficialJava.ts'

const KEYS = ['windows-x64', 'windows-x86', 'windows-arm64', 'mac-os', 'mac-os-arm64', 'linux', 'linux-i386']
const manifest = { url: '', sha1: '' }
/**
 * Each entry carries its own key as version name, so a result reveals which key was chosen.
 */
const index = Object.fromEntries(KEYS.map((key) => [key, { java: [{ manifest, version: { name: key } }] }]))

test.each([
  ['win32', 'x64', false, 'windows-x64'],
  ['win32', 'ia32', false, 'windows-x86'],
  ['darwin', 'arm64', false, 'mac-os-arm64'],
  ['linux', 'x64', false, 'linux'],
  ['linux', 'arm64', false, undefined],
  ['linux', 'x64', true, undefined],
])('%s on %s (musl: %s) runs what is made for %s', (os, arch, isMusl, key) => {
  expect(resolveTargetPlatform(index, { os, arch, isMusl })?.java?.[0]?.version.name).toBe(key)
})

test('the mirrors are asked first, and the official server when they have nothing', async () => {
  const send = vi.fn(async (url) => {
    if (url.includes('first')) throw new Error('offline')
    // A status of 200 is not enough: parsing this HTML as JSON throws, which moves the loop on to
    // the next URL.
    return url.includes('second') ? new Response('<html>', { status: 200 }) : Response.json(index)
  })
  const entry = await getOfficialJavaManifest(send, 'java', ['https://first.example', 'https://second.example/api'])
  // The platform defaults to that of the machine running the test, so the name may vary.
  expect(entry).toBeDefined()
  expect(send.mock.calls.map(([url]) => new URL(url).host)).toEqual(['first.example', 'second.example', 'piston-meta.mojang.com'])
})
