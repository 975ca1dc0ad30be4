/*
 * Stores themes as JSON files in one folder, together with the pictures, sounds, films and fonts
 * they use, and exchanges them as archives. A theme refers to its media by URLs whose last part is
 * a file name in that folder, so an import that renames a file also has to rewrite the URL. Names
 * from callers and archives become paths through a single method, which refuses anything but a
 * plain file name. Files that are already there are not overwritten by added or imported media:
 * identical ones are shared, and others get a numbered name.
 */
import { readFile, stat, unlink } from 'node:fs/promises'
import { basename, extname, join, parse } from 'node:path'
import { AnyError, InternalError } from '#shared/exceptions/AnyError'
import { ThemeServiceKey } from '#shared/services/keys'
import type { ThemeServiceMethods } from '#shared/services/ThemeService'
import { THEME_MEDIA_ADDRESS, type ThemeFile, type ThemeMedia } from '#shared/themes/ThemeFile'
import { toFileName } from '#shared/util/fileNames'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { Inject } from '../../core/registry/Inject.ts'
import { LauncherAppKey } from '../../core/registry/keys.ts'
import { AbstractService } from '../../core/services/AbstractService.ts'
import { ExposeServiceKey } from '../../core/services/ExposeServiceKey.ts'
import { FileWork, type RunPart } from '../../core/tasks/FileWork.ts'
import { kTaskExecutor, type SubmitTask } from '../../core/tasks/keys.ts'
import { UnzipTask } from '../../core/tasks/UnzipTask.ts'
import { ZipTask } from '../../core/tasks/ZipTask.ts'
import { copyFile } from '../../files/copyFile.ts'
import { getMimeType } from '../../files/getMimeType.ts'
import { isSameFile } from '../../files/isSameFile.ts'
import { isStorable } from '../../files/isStorable.ts'
import { makeFolder } from '../../files/makeFolder.ts'
import { exists, handleOnlyNotFound, readdirIfPresent } from '../../files/presence.ts'
import { replaceFile } from '../../files/replaceFile.ts'
import { setAside } from '../../files/setAside.ts'
import { tryReadJson } from '../../files/tryReadJson.ts'
import { open, readAllEntries, readEntry, type Entry, type ZipFile } from '../../files/zip.ts'

const MEDIA = /^(audio|video|image|font)\//
/** Maximum size of a theme's description, in bytes. A small archive can contain a huge file. */
const MAX_DESCRIPTION_SIZE = 1024 * 1024

/**
 * Themes lie in the same folder as media, so this check keeps removeMedia from deleting a theme's
 * description. Fonts do not match either and stay in the folder.
 */
const REMOVABLE_MEDIA = /^(audio|video|image)\//

@ExposeServiceKey(ThemeServiceKey)
export class ThemeService extends AbstractService implements ThemeServiceMethods {
  readonly #folder = this.getAppDataPath('themes')

  constructor(
    @Inject(LauncherAppKey) app: LauncherApp,
    @Inject(kTaskExecutor) private readonly submit: SubmitTask,
  ) {
    super(app)
  }

  async getThemes() {
    const names = (await readdirIfPresent(this.#folder)).filter((name) => name.endsWith('.json'))
    const themes = await Promise.all(names.map((name) => this.getTheme(basename(name, '.json'))))
    // A file with broken JSON gives undefined and is left out, so one damaged theme does not hide
    // the others.
    return themes.filter((theme) => theme !== undefined)
  }

  async getTheme(name: string): Promise<ThemeFile | undefined> {
    const theme = await tryReadJson(this.#getPath(`${name}.json`))
    // Valid JSON can also be a number or null, which is no theme. The fields of an object are not
    // checked here.
    return typeof theme === 'object' && theme ? theme : undefined
  }

  async setTheme(name: string, theme: ThemeFile) {
    const path = this.#getPath(`${name}.json`)
    // The file exists but holds no readable theme. It is moved away first, as replaceFile would
    // destroy what is left of it.
    if (!(await this.getTheme(name)) && (await exists(path))) this.error(await setAside(path))
    await replaceFile(path, serialize(theme))
  }

  async removeTheme(name: string) {
    const path = this.#getPath(`${name}.json`)
    if (!(await exists(path))) throw new InternalError('ThemeNotFoundError', 'Theme does not exist')
    await unlink(path)
  }

  async addMedia(path: string) {
    const mimeType = (await getMimeType(path)) ?? ''
    if (!MEDIA.test(mimeType)) throw new AnyError('ThemeMediaError', `"${path}" is no picture, film, sound or font.`, {}, { file: basename(path) })
    // The name has to be valid on every system, as themes are exchanged. "%" and "#" have a special meaning in URLs.
    const name = toFileName(basename(path), '_').replace(/[%#]/g, '_')
    await makeFolder(this.#folder)
    // Different files may have the same name, such as "01.mp3".
    const isKnown = await isSameFile(path, this.#getPath(name))
    // Example: if "01.wav" is there with other content, the new file becomes "01 2.wav". If the
    // content is the same, nothing is copied and the URL of the existing file is returned.
    const target = isKnown ? this.#getPath(name) : await this.#findFreePath(name)
    if (!isKnown) await copyFile(path, target)
    return { url: THEME_MEDIA_ADDRESS + basename(target), type: mimeType.split('/')[0]!, mimeType }
  }

  async removeMedia(url: string) {
    const path = this.#getPath(getMediaName(url))
    // A file that is already gone gives an empty type, which matches nothing, so removing it twice
    // is no error.
    const mimeType = (await getMimeType(path).catch(handleOnlyNotFound)) ?? ''
    if (REMOVABLE_MEDIA.test(mimeType)) await unlink(path)
  }

  async showMediaItemInFolder(url: string) {
    const path = this.#getPath(getMediaName(url))
    if (await exists(path)) this.app.shell.showItemInFolder(path)
  }

  async exportTheme(theme: ThemeFile, destination: string) {
    const path = destination.endsWith('xtheme') ? destination : `${destination}.xtheme`
    const task = new ZipTask(path).setName('setting.themeExport').uses({ changes: [path] })
    // The music is a list while the other assets are single media, so they are flattened into one
    // sequence. Media that are unset or whose file is gone are left out of the archive, but the
    // description is stored unchanged and still names them.
    for (const media of Object.values(theme.assets ?? {}).flat()) {
      const name = media && getMediaName(media.url)
      if (name && (await exists(this.#getPath(name)))) task.addFile(this.#getPath(name), `assets/${name}`)
    }
    task.addBuffer(serialize(theme), 'theme.json')
    await this.submit(task)
    return path
  }

  async importTheme(path: string) {
    const files = { reads: [path], adds: [this.#folder] }
    return this.submit(new FileWork('setting.themeImport', {}, files, (_next, runPart) => this.#import(path, runPart)))
  }

  /**
   * Checks the description, chooses free names, unpacks the media and writes the theme last. A
   * theme therefore appears in the list only when its media are in place.
   */
  async #import(path: string, runPart: RunPart): Promise<ThemeFile> {
    const archive = await open(path)
    try {
      const entries = await readAllEntries(archive)
      const entry = entries.find(({ fileName }) => fileName === 'theme.json')
      // The size is compared before reading, as the entry is then held in memory as a whole.
      if (!entry || entry.uncompressedSize > MAX_DESCRIPTION_SIZE) throw createInvalidThemeError()
      const theme: ThemeFile = JSON.parse((await readEntry(archive, entry)).toString())
      // The comparison is negated so that a missing version is refused too: undefined <= 1 is
      // false, but so is undefined > 1.
      if (theme.ui !== 'tamblore' || !(theme.version <= 1)) throw createInvalidThemeError()
      if (typeof theme.name !== 'string' || !isPlainName(theme.name)) throw createInvalidThemeError()

      // Most exported themes are named "default", as most users have only one. The name of the file says more.
      const ownName = theme.name === 'default' ? basename(path, extname(path)) : theme.name
      // The ending is added for the search, as the file has to be free, and removed again for the
      // name. With "night.json" present, "night 2.json" is found and the theme is called "night
      // 2".
      const name = basename(await this.#findFreePath(`${toFileName(ownName, '_')}.json`), '.json')
      const media = await this.#findMediaNames(archive, entries.filter(isMedia))
      await this.#unpackMedia(archive, media, runPart)

      // The URLs in the description still contain the names from the archive, so these are the
      // keys, and the names in the folder are the values.
      const newNames = new Map([...media].map(([entry, name]) => [getEntryName(entry), name]))
      const imported = { ...theme, name, assets: renameMedia(theme.assets, newNames) }
      await this.setTheme(name, imported)
      return imported
    } finally {
      archive.close()
    }
  }

  /** Unpacks the media of a theme. If it fails, all new files are deleted, as no theme would use them. */
  async #unpackMedia(archive: ZipFile, media: Map<Entry, string>, runPart: RunPart) {
    // Has to be looked up before unpacking. Afterwards every file exists, and a failed import
    // could no longer tell its own files from those that other themes use. Files already there are
    // identical to their entries, so they need no unpacking.
    const isThere = await Promise.all([...media.values()].map((name) => exists(this.#getPath(name))))
    const added = [...media.keys()].filter((_, index) => !isThere[index])
    try {
      await runPart(new UnzipTask(archive, added, this.#folder, (entry) => media.get(entry)!))
    } catch (error) {
      // Some files may not have been written before the failure, so missing ones are ignored and
      // the caller gets the original error.
      await Promise.all(added.map((entry) => unlink(this.#getPath(media.get(entry)!)).catch(handleOnlyNotFound)))
      throw error
    }
  }

  /** Chooses file names for the media in an archive, as other themes may use the same names. */
  async #findMediaNames(archive: ZipFile, entries: Entry[]): Promise<Map<Entry, string>> {
    const names = new Map<Entry, string>()
    for (const entry of entries) {
      const name = getEntryName(entry)
      const path = this.#getPath(isStorable(name) ? name : toFileName(name, '_'))
      const size = (await stat(path).catch(handleOnlyNotFound))?.size
      // The contents are read only if the sizes are equal. Without a file the size is undefined,
      // which equals no entry's size, so readFile is not reached.
      const isSame = size === entry.uncompressedSize && (await readFile(path)).equals(await readEntry(archive, entry))
      names.set(entry, isSame ? basename(path) : basename(await this.#findFreePath(basename(path))))
    }
    return names
  }

  /**
   * Returns the path for the name itself if it is free, else the first free one with a number
   * before the extension: "sky.png", "sky 2.png", "sky 3.png".
   */
  async #findFreePath(name: string): Promise<string> {
    const { name: stem, ext } = parse(name)
    let path = this.#getPath(name)
    for (let count = 2; await exists(path); count++) path = this.#getPath(`${stem} ${count}${ext}`)
    return path
  }

  /** Path of a theme or its media. The name may come from a page or a downloaded theme, so it may contain a path traversal. */
  #getPath(name: string) {
    if (!isPlainName(name)) throw new InternalError('ThemeNameError', `"${name}" is not the name of a file`)
    return join(this.#folder, name)
  }
}

const serialize = (theme: ThemeFile) => Buffer.from(JSON.stringify(theme, null, 2))
const getMediaName = (url: string) => url.slice(THEME_MEDIA_ADDRESS.length)
/**
 * Refuses empty names, names of dots alone such as "..", and names with a slash, backslash or null
 * character. The backslash is refused on every system, not just where it separates folders.
 */
const isPlainName = (name: string) => !/^\.*$|[/\\\0]/.test(name)
const createInvalidThemeError = () => new AnyError('InvalidThemeError', 'Invalid theme file')

/**
 * Meant for entries that passed isMedia, as it removes the folder's name without looking at it.
 */
const getEntryName = ({ fileName }: Entry) => fileName.slice('assets/'.length)

/**
 * Points the media to their new file names. Media without a new name keep their URL, a music value
 * that is no list becomes an empty list, and other kinds of assets are dropped.
 */
function renameMedia(assets: ThemeFile['assets'] = {}, names: Map<string, string>): ThemeFile['assets'] {
  const rename = (media?: ThemeMedia) => {
    const name = typeof media?.url === 'string' && names.get(getMediaName(media.url))
    return name ? { ...media!, url: THEME_MEDIA_ADDRESS + name } : media
  }
  const { backgroundImage, backgroundMusic, font } = assets
  return {
    backgroundImage: rename(backgroundImage),
    backgroundMusic: Array.isArray(backgroundMusic) ? backgroundMusic.map((media) => rename(media)!) : [],
    font: rename(font),
  }
}

/** Whether an entry is a media file. These are in the same folder as the themes, which an archive must not replace. */
function isMedia({ fileName }: Entry) {
  // "assets/sub/x.png" leaves a rest and is refused, as is the entry "assets/" of the folder
  // itself, whose name is empty.
  const [folder, name, ...rest] = fileName.split('/')
  return folder === 'assets' && !!name && rest.length === 0 && isPlainName(name) && !name.endsWith('.json')
}
