import { afterEach, expect, test, vi } from 'vitest'
import { fromFTB } from '../store/StoreItem.ts'
import { FeedTheBeastClient } from './FeedTheBeastClient.ts'

afterEach(() => void vi.unstubAllGlobals())

test('a modpack that says little of itself keeps no other from being shown', async () => {
  vi.stubGlobal('fetch', async () => Response.json({ id: 5, name: null, art: null, tags: [null] }))
  const client = new FeedTheBeastClient()
  const texts = { writeDate: String } as unknown as Parameters<typeof fromFTB>[1]
  expect(fromFTB(await client.getModpackManifest(5), texts)).toMatchObject({ id: '5', title: '', icon: '', images: [], categories: [] })
  expect(await client.getModpackVersionManifest({ modpack: 5, version: { id: 50 } })).toMatchObject({ targets: [], files: [] })
})
