/*
 * Tests how a previewed skin and cape survive changes of the profile, and which of them a save
 * sends. The first test takes one player through several steps, each building on the state that
 * the last one left. The second checks which typed texts become web addresses.
 */
import { expect, test, vi } from 'vitest'
import { nextTick, ref, toRaw } from 'vue'
import type { GameProfileAndTexture } from '#shared/accounts/UserProfile'
import { toWebAddress } from './toWebAddress.ts'
import { useUserSkin } from './useUserSkin.ts'

/**
 * Vitest moves vi.mock above the imports, so the mock's function has to be created just as early.
 */
const uploadSkin = vi.hoisted(() => vi.fn(async () => {}))
vi.mock('../../shell/services/useService.ts', () => ({ useService: () => ({ uploadSkin }) }))

test('only what a player has changed is uploaded, and never the picture that stands for a missing skin', async () => {
  const profile = ref<GameProfileAndTexture>({ id: 'alex', name: 'Alex', textures: { SKIN: { url: '' } } })
  const { edit, modified, hasSkin, save, tryOn, reset } = useUserSkin(ref('user'), profile)
  // With an empty URL the default picture is worn, so even a changed arm width does not count as
  // modified.
  edit.slim = true
  expect([hasSkin.value, modified.value]).toEqual([false, false])

  const capes = [{ id: '1', url: 'https://a/cape', alias: 'Red', state: 'ACTIVE' as const }]
  profile.value = { ...profile.value, capes, textures: { SKIN: { url: 'https://a/skin' } } }
  await nextTick()
  // The new skin URL has triggered the watcher, which took back the arm width chosen above.
  expect([edit.cape, edit.slim, modified.value]).toEqual(['https://a/cape', false, false])
  edit.slim = true
  // Refreshing the account replaces the player's profile by an equal one. That must not end the preview of a skin.
  profile.value = structuredClone(toRaw(profile.value))
  // Watchers run before this resolves. Without it, the save would happen before they could end the
  // preview.
  await nextTick()
  await save()
  expect(uploadSkin).toHaveBeenLastCalledWith({
    userId: 'user',
    gameProfileId: 'alex',
    skin: { url: 'https://a/skin', slim: true },
    cape: undefined,
  })
  tryOn('https://a/other')
  // The cape is saved first. If the server then refuses the skin, it is still chosen.
  profile.value = { ...profile.value, capes: [{ ...capes[0]!, url: 'https://a/new' }] }
  await nextTick()
  expect([edit.skin, edit.cape]).toEqual(['https://a/other', 'https://a/new'])
  reset()
  // An empty cape differs from the worn one and is sent as '', whereas undefined means unchanged.
  edit.cape = ''
  await save()
  expect(uploadSkin).toHaveBeenLastCalledWith({ userId: 'user', gameProfileId: 'alex', skin: undefined, cape: '' })
})

test.each([
  ['https://skins.example/a b.png', 'https://skins.example/a%20b.png'],
  ['skins.example/a.png?size=64', 'https://skins.example/a.png?size=64'],
  ['http://127.0.0.1:8080/a', 'http://127.0.0.1:8080/a'],
  ['skin', undefined],
  ['file:///etc/passwd', undefined],
  ['my skin.png', undefined],
])('"%s" leads to %s', (text, address) => {
  expect(toWebAddress(text)).toBe(address)
})
