/*
 * Checks that themes survive being saved and read, and that reading repairs what a file gets
 * wrong. Most cases pass a file through `deserializeTheme`, which drops or limits values instead
 * of throwing. The last case starts from local storage and follows an old theme through
 * conversion, reading and completion of its colours.
 */
import { expect, test } from 'vitest'
import type { ThemeFile } from '#shared/themes/ThemeFile'
import { DEFAULT_COLORS, getDefaultTheme } from './Theme.ts'
import { completeSurfaces, deserializeTheme, readLegacyTheme, serializeTheme } from './themeFile.ts'

const song = { url: 'http://launcher/theme-media/song.ogg', type: 'audio', mimeType: 'audio/ogg' }

test('a theme comes back from its file as it was, zeros too', () => {
  // Zeros and `false` are valid values here. A fallback with `||` in place of `??` would lose the
  // volume of 0.
  const theme = {
    ...getDefaultTheme(),
    dark: false,
    backgroundVolume: 0,
    backgroundMusic: [song],
    blur: { background: 0, card: 20, appBar: 0, sideBar: 3 },
  }
  expect(deserializeTheme(JSON.parse(JSON.stringify(serializeTheme(theme))))).toEqual(theme)
  // An undefined `dark` stays undefined, so that the settings decide whether the theme is dark.
  expect(deserializeTheme(serializeTheme(getDefaultTheme())).dark).toBeUndefined()
})

test('of the themes of others, only colours and the files of the launcher count', () => {
  const evil = { url: 'https://example.com/font.woff2', type: 'font', mimeType: 'font/woff2' }
  // Starts with the right address, but the slashes after it show that the rest is no plain file
  // name.
  const sly = { ...song, url: 'http://launcher/theme-media/../media?path=/home' }
  const theme = deserializeTheme({
    name: 'pretty',
    ui: 'tamblore',
    version: 1,
    assets: { font: evil, backgroundImage: evil, backgroundMusic: [evil, sly, song] },
    colors: { darkPrimaryColor: '#ABCDEF', darkErrorColor: 'red; background: url(//example.com)' },
    settings: { fontSize: '1px} body{' as never },
  })
  expect(theme).toMatchObject({ font: undefined, backgroundImage: undefined, backgroundMusic: [song], fontSize: undefined })
  expect(theme.colors).toEqual({ ...DEFAULT_COLORS, darkPrimaryColor: '#ABCDEF' })
  expect(deserializeTheme({ name: 'old' } as ThemeFile)).toMatchObject({ colors: DEFAULT_COLORS, blur: {} })
})

test('no theme makes the launcher too large, too small or too blurred to be used', () => {
  const read = (fontSize: number, rest = {}) => deserializeTheme({ name: 'odd', settings: { fontSize, ...rest } } as ThemeFile)
  // -5 is raised to the minimum of 12, while 0 stands for the launcher's own size and becomes
  // undefined.
  expect([400, 0.1, -5, 18, 0].map((size) => read(size).fontSize)).toEqual([24, 12, 12, 18, undefined])
  expect(read(16, { blur: 1e9, blurCard: -1, backgroundVolume: 7 })).toMatchObject({ blur: { background: 64, card: 0 }, backgroundVolume: 1 })
})

test('finds the theme of older releases', () => {
  const kept: Record<string, string> = {
    selectedThemeName: 'mine',
    darkTheme: 'system',
    themes: JSON.stringify({ mine: { name: 'mine', colors: { lightPrimaryColor: '#123456' }, blurAppBar: 7, backgroundMusic: [song] } }),
  }
  // `readLegacyTheme` only calls `getItem`, so this is enough of a `Storage`. Like the real one,
  // it returns null for missing keys.
  const storage = { getItem: (key: string) => kept[key] ?? null } as Storage
  const theme = deserializeTheme(readLegacyTheme(storage, true)!)
  expect(theme).toMatchObject({ name: 'mine', dark: true, backgroundMusic: [song], blur: { appBar: 7 } })
  expect(theme.colors.lightPrimaryColor).toBe('#123456')
  // Of the surface colours, only `lightBackground` lacks alpha by default. `lightPrimaryColor` is
  // no surface and keeps its six digits.
  expect(completeSurfaces(theme).colors).toEqual({ ...theme.colors, lightBackground: '#FFFFFFFF' })
  delete kept.themes
  expect(readLegacyTheme(storage, true)).toBeUndefined()
})
