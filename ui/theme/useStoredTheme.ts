import { useDebounceFn, useEventListener, useLocalStorage } from '@vueuse/core'
import { onScopeDispose, ref, shallowRef, watch } from 'vue'
import { ThemeServiceKey } from '#shared/services/keys'
import { useService } from '../shell/services/useService.ts'
import { getDefaultTheme, type Theme } from './Theme.ts'
import { completeSurfaces, deserializeTheme, readLegacyTheme, serializeTheme } from './themeFile.ts'

/** Time without another change after which a theme is saved, in ms. */
const SAVE_DELAY = 800

/** The selected theme and the list of all themes. Changes are saved, and then also shown by other windows. */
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
    // If the theme's file is missing or damaged, the default theme gets its name: changes must not be saved in another theme.
    currentTheme.value = file ? completeSurfaces(deserializeTheme(file)) : { ...getDefaultTheme(), name }
  }
  watch(selectedThemeName, load, { immediate: true })

  // Each window saves the whole theme. It loads the changes of other windows first, as it would otherwise undo them.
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
      // If saving fails, the window keeps the changes, and saves them with the next one.
    }
  }
  const saveSoon = useDebounceFn(save, SAVE_DELAY)
  useEventListener('pagehide', save)

  function change(edit: (theme: Theme) => void) {
    edit(currentTheme.value)
    unsaved = currentTheme.value
    void saveSoon()
  }

  async function importTheme(path: string) {
    const { name } = await service.importTheme(path)
    await loadThemes()
    selectedThemeName.value = name
  }

  /** Deletes the selected theme, and selects the default one. */
  async function removeTheme() {
    unsaved = undefined
    await service.removeTheme(selectedThemeName.value)
    selectedThemeName.value = 'default'
    await loadThemes()
  }

  /** Sets the picture or video behind the pages. Files of other types are ignored. */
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

  /** Deletes a theme's picture, music or font if no theme uses it any more, as themes can share files. */
  async function removeMedia(url: string) {
    await save()
    const media = (await service.getThemes()).flatMap(({ assets }) => Object.values(assets ?? {}).flat())
    if (!media.some((each) => each?.url === url)) await service.removeMedia(url).catch(() => {})
  }

  return {
    currentTheme,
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
