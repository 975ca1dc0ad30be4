/*
 * Packs skin URLs as base64 JSON, the way a server sends them, and checks what
 * `transformGameProfileTexture` leaves of each.
 */
import { expect, test } from 'vitest'
import { transformGameProfileTexture } from './gameProfiles.ts'

test('a server gets no picture of this machine by calling it the skin of a player', () => {
  const read = (url: string) => {
    const textures = Buffer.from(JSON.stringify({ textures: { SKIN: { url } } })).toString('base64')
    return transformGameProfileTexture({ id: '1', name: 'Alex', properties: { textures } })?.textures.SKIN.url
  }
  expect(read('http://localhost:8080/skin.png')).toBe('http://localhost:8080/skin.png')
  for (const own of ['http://launcher/media?path=/secret.png', 'http://Launcher:80/image/1', 'file:///secret.png', 'image://secret.png'])
    expect(read(own)).toBe('')
})
