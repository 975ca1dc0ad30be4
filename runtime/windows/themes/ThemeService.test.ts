/*
 * Runs the theme service on real files: themes are stored, exported, imported by another service
 * and damaged on purpose. Each service gets its own data folder below one test folder, so two
 * services act like two users who exchange an archive. Most tests then compare the list of files
 * in the themes folder, which shows both what was added and what was left behind.
 */
import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { ThemeFile } from '#shared/themes/ThemeFile'
import { isWindows } from '#tests/support/conditions'
import { createTestApp } from '#tests/support/createTestApp'
import { createTestFolder } from '#tests/support/folders'
import { ZipTask } from '../../core/tasks/ZipTask.ts'
import { ThemeService } from './ThemeService.ts'

const PNG = Buffer.from('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==', 'base64')
const theme: ThemeFile = { name: 'night', ui: 'tamblore', version: 1, assets: {}, colors: {}, settings: { dark: true } }

const root = createTestFolder()

/** Creates the service with its own data folder. */
function start(name: string) {
  const { app } = createTestApp()
  // Has to happen before the service is constructed, as the service works out its folder in a
  // field initializer.
  Object.assign(app, { appDataPath: join(root, name) })
  return new ThemeService(app, (task) => task.startAndWait())
}
const list = async (name: string) => (await readdir(join(root, name, 'themes'))).sort()

test('a theme travels with its pictures', async () => {
  // Both names end up as "sky __1.png": the quote or percent sign and the "#" each become an
  // underscore. Windows allows no quotes in file names, hence the two variants.
  const picture = join(root, isWindows ? 'sky %#1.png' : 'sky "#1.png')
  await writeFile(picture, PNG)
  const mine = start('mine')
  const backgroundImage = await mine.addMedia(picture)
  expect(backgroundImage).toEqual({ url: 'http://launcher/theme-media/sky __1.png', type: 'image', mimeType: 'image/png' })
  // No file of this name exists. The export has to skip it, and the unset font below, instead of
  // failing.
  const backgroundMusic = [{ ...backgroundImage, url: 'http://launcher/theme-media/gone.ogg' }]
  await mine.setTheme('night', { ...theme, assets: { backgroundImage, backgroundMusic, font: null as never } })
  const [stored] = await mine.getThemes()
  const archive = await mine.exportTheme(stored!, join(root, 'night'))

  const theirs = start('theirs')
  const { font: _, ...assets } = stored!.assets!
  expect(await theirs.importTheme(archive)).toMatchObject({ ...stored, assets })
  // The name is taken by the first import, so the theme becomes "night 2". The picture has the
  // same bytes as the one already there and is shared, which leaves three files instead of four.
  expect(await theirs.importTheme(archive)).toMatchObject({ name: 'night 2', assets })
  expect(await list('theirs')).toEqual(['night 2.json', 'night.json', 'sky __1.png'])

  await theirs.removeMedia(backgroundImage.url)
  expect(await list('theirs')).toHaveLength(2)

  // This theme has no name of its own either, and contains another picture with the same file name.
  const others = start('others')
  await others.setTheme('default', theme)
  await writeFile(join(root, 'others/themes/sky __1.png'), 'other')
  // A theme named "default" takes the name of its archive, here "From Alex", so the default theme
  // of the receiver stays as it was.
  const plain = await mine.exportTheme({ ...stored!, name: 'default' }, join(root, 'From Alex'))
  const url = 'http://launcher/theme-media/sky __1 2.png'
  expect(await others.importTheme(plain)).toMatchObject({ name: 'From Alex', assets: { backgroundImage: { url } } })
  expect(await others.getTheme('default')).toEqual(theme)
  expect(await list('others')).toEqual(['From Alex.json', 'default.json', 'sky __1 2.png', 'sky __1.png'])
  await expect(theirs.addMedia(archive)).rejects.toThrow('no picture')
})

test('songs of one name are kept apart, and one that is there is not kept twice', async () => {
  const service = start('songs')
  const urls = []
  for (const album of ['a', 'b', 'a']) {
    await mkdir(join(root, album), { recursive: true })
    // The contents for "a" and "b" differ in one letter but have the same length, so neither the
    // name nor the size can tell the songs apart. The third round offers the first song again and
    // has to get its old name back.
    await writeFile(join(root, album, '01.wav'), `RIFF    WAVEfmt ${album}`)
    urls.push((await service.addMedia(join(root, album, '01.wav'))).url.split('/').at(-1))
  }
  expect(urls).toEqual(['01.wav', '01 2.wav', '01.wav'])
})

test('an archive reaches nothing but the media of themes', async () => {
  const service = start('victim')
  await service.setTheme('default', theme)
  const pack = async (name: string, size = 0) => {
    const zip = new ZipTask(join(root, 'evil.xtheme'))
    // The padding consists of spaces, which JSON permits at the end. The large description is thus
    // valid in itself, and its 2 MiB are the sole reason to refuse it.
    zip.addBuffer(Buffer.from(JSON.stringify({ ...theme, name }).padEnd(size)), 'theme.json')
    // The first entry would replace a stored theme and the second lies in a subfolder. Both are
    // ignored, and the import still succeeds with the third.
    for (const file of ['default.json', 'sub/x.png', 'good.png']) zip.addBuffer(PNG, `assets/${file}`)
    await zip.startAndWait()
    return zip.destination
  }

  await expect(service.importTheme(await pack('../../evil'))).rejects.toThrow('Invalid theme file')
  await expect(service.importTheme(await pack('large', 2 ** 21))).rejects.toThrow('Invalid theme file')
  await service.importTheme(await pack('evil'))
  expect(await list('victim')).toEqual(['default.json', 'evil.json', 'good.png'])
  expect(await service.getTheme('default')).toEqual(theme)
  await expect(service.setTheme('../../evil', theme)).rejects.toThrow('not the name of a file')
})

test('nothing is left of a theme whose pictures cannot be unpacked', async () => {
  const service = start('half')
  const zip = new ZipTask(join(root, 'half.xtheme'))
  zip.addBuffer(Buffer.from(JSON.stringify(theme)), 'theme.json')
  for (const file of ['good.png', 'bad.png']) zip.addBuffer(PNG, `assets/${file}`)
  await zip.startAndWait()
  // The name occurs first in the header directly before the picture's data, and again in the
  // directory at the end of the archive. indexOf finds the first place, so the byte after the name
  // belongs to the data.
  const bytes = await readFile(zip.destination)
  // Damage the second picture: compressed data never begins with this byte.
  bytes[bytes.indexOf('assets/bad.png') + 'assets/bad.png'.length] = 0xff
  await writeFile(zip.destination, bytes)
  await expect(service.importTheme(zip.destination)).rejects.toThrow()
  // The intact picture comes first in the archive and may already be unpacked when the second one
  // fails, so it has to be deleted too.
  expect(await list('half')).toEqual([])
})

test('broken files are no themes', async () => {
  const service = start('broken')
  expect(await service.getThemes()).toEqual([])
  await mkdir(join(root, 'broken/themes'), { recursive: true })
  await writeFile(join(root, 'broken/themes/bad.json'), '{')
  expect([await service.getThemes(), await service.getTheme('bad')]).toEqual([[], undefined])
})

test('what a damaged theme file held is kept beside the new one', async () => {
  const service = start('damaged')
  await service.setTheme('night', theme)
  await writeFile(join(root, 'damaged/themes/night.json'), '{"name": "nig')
  await service.setTheme('night', theme)
  // The file is readable again by now, so this second call must not set anything aside. That is
  // why exactly one damaged copy is expected.
  await service.setTheme('night', theme)
  expect(await list('damaged')).toEqual(['night.json', expect.stringMatching(/^night\.json\.damaged-\d+$/)])
})
