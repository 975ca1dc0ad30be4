import { useDebounceFn, useEventListener, useLocalStorage } from '@vueuse/core'
import { onScopeDispose, ref, shallowRef, watch } from 'vue'
import { ThemeServiceKey } from '#shared/services/keys'
import { useService } from '../shell/services/useService.ts'
import { getDefaultTheme, type Theme } from './Theme.ts'
import { completeSurfaces, deserializeTheme, readLegacyTheme, serializeTheme } from './themeFile.ts'

/** How long a theme stays unsaved while it is being changed. */
const SAVE_DELAY = 800

/** The theme of this window as it is stored, with the files that belong to it. What changes is saved, and other windows show it. */
export function useStoredTheme() {
  const service = useService(ThemeServiceKey)
  const selectedThemeName = useLocalStorage('selectedThemeName', 'default', { writeDefaults: false })
  const currentTheme = ref(getDefaultTheme())
  const themes = shallowRef<Theme[]>([])

  async function loadThemes() {
    themes.value = (await service.getThemes()).map(deserializeTheme)
  }
  void loadThemes()

  let unsaved: Theme | undefined
  async function load(name: string) {
    const file = (await service.getTheme(name)) ?? readLegacyTheme(localStorage, matchMedia('(prefers-color-scheme: dark)').matches)
    if (name !== selectedThemeName.value || name === unsaved?.name) return
    // Where the file is gone or damaged, changes must not go into another theme.
    currentTheme.value = file ? completeSurfaces(deserializeTheme(file)) : { ...getDefaultTheme(), name }
  }
  watch(selectedThemeName, load, { immediate: true })

  // Each window saves the whole theme: with an old copy of it, it would undo what another one has changed.
  const channel = new BroadcastChannel('theme')
  channel.onmessage = ({ data }: MessageEvent<string>) => void (data === selectedThemeName.value && load(data))
  onScopeDispose(() => channel.close(), true)

  async function save() {
    const theme = unsaved
    unsaved = undefined
    if (!theme) return
    try {
      await service.setTheme(theme.name, serializeTheme(theme))
      channel.postMessage(theme.name)
      await loadThemes()
    } catch {
      // What could not be saved is still shown, and saved with the next change.
    }
  }
  const saveSoon = useDebounceFn(save, SAVE_DELAY)
  useEventListener('pagehide', save)

  function change(edit: (theme: Theme) => void) {
    edit(currentTheme.value)
    unsaved = currentTheme.value
    void saveSoon()
  }

  /** Adds the theme of an archive, and shows it. */
  async function importTheme(path: string) {
    const { name } = await service.importTheme(path)
    await loadThemes()
    selectedThemeName.value = name
  }

  /** Deletes the file of the theme that is shown. The window then looks as before there was any. */
  async function removeTheme() {
    unsaved = undefined
    await service.removeTheme(selectedThemeName.value)
    selectedThemeName.value = 'default'
    await loadThemes()
  }

  /** Puts a file in the place of the one that the theme had, unless it is of another kind. */
  async function setBackgroundImage(path: string) {
    const media = await service.addMedia(path)
    if (!['image', 'video'].includes(media.type)) return
    const old = currentTheme.value.backgroundImage
    change((theme) => (theme.backgroundImage = media))
    if (old && old.url !== media.url) await removeMedia(old.url)
  }

  async function clearBackgroundImage() {
    const old = currentTheme.value.backgroundImage
    if (!old) return
    change((theme) => (theme.backgroundImage = undefined))
    await removeMedia(old.url)
  }

  async function addMusic(path: string) {
    const media = await service.addMedia(path)
    change((theme) => theme.backgroundMusic.push(media))
  }

  async function removeMusic(index: number) {
    const old = currentTheme.value.backgroundMusic[index]
    if (!old) return
    change((theme) => theme.backgroundMusic.splice(index, 1))
    await removeMedia(old.url)
  }

  async function setFont(path: string) {
    const media = await service.addMedia(path)
    if (media.type === 'font') change((theme) => (theme.font = media))
  }

  function resetFont() {
    if (currentTheme.value.font) change((theme) => Object.assign(theme, { font: undefined, fontSize: 16 }))
  }

  /** Deletes a file that no theme has any more: they share them. */
  async function removeMedia(url: string) {
    await save()
    const media = (await service.getThemes()).flatMap(({ assets }) => Object.values(assets ?? {}).flat())
    if (!media.some((each) => each?.url === url)) await service.removeMedia(url).catch(() => {})
  }

  return {
    currentTheme,
    /** Those that are stored. */
    themes,
    selectedThemeName,
    change,
    save,
    importTheme,
    removeTheme,
    exportTheme: (theme: Theme, destination: string) => service.exportTheme(serializeTheme(theme), destination),
    setBackgroundImage,
    clearBackgroundImage,
    addMusic,
    removeMusic,
    setFont,
    resetFont,
  }
}
