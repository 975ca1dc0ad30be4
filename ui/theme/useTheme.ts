import { useDebounceFn, useEventListener, useLocalStorage } from '@vueuse/core'
import { computed, type InjectionKey, onScopeDispose, ref, type Ref, shallowRef, watch } from 'vue'
import { ThemeServiceKey } from '#shared/services/keys'
import type { Settings } from '#shared/state/Settings'
import { uiKit } from '../kit/uiKit.ts'
import { useService } from '../shell/services/useService.ts'
import { type ColorName, DEFAULT_COLORS, getDefaultTheme, type Theme, type ThemeColors } from './Theme.ts'
import { completeSurfaces, deserializeTheme, readLegacyTheme, serializeTheme } from './themeFile.ts'
import { useThemeLook } from './useThemeLook.ts'

type ThemeModel = ReturnType<typeof useTheme>
export const kTheme: InjectionKey<ThemeModel> = Symbol('theme')

/** How long a theme stays unsaved while it is being changed. */
const SAVE_DELAY = 800

/** The theme of this window. Each of its values can be set; the theme is then saved, and other windows show it. */
export function useTheme(settings: Ref<Pick<Settings, 'theme' | 'themeSet'> | undefined>) {
  const service = useService(ThemeServiceKey)
  const selectedThemeName = useLocalStorage('selectedThemeName', 'default', { writeDefaults: false })
  const currentTheme = ref(getDefaultTheme())
  const themes = shallowRef<Theme[]>([])
  const current = uiKit.theme.global.current
  const barModes = useThemeLook(currentTheme)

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

  const value = <Key extends keyof Theme>(key: Key, absent: NonNullable<Theme[Key]>) =>
    computed({ get: () => currentTheme.value[key] ?? absent, set: (value) => change((theme) => (theme[key] = value)) })
  const blur = (key: keyof Theme['blur'], absent: number) =>
    computed({ get: () => currentTheme.value.blur[key] ?? absent, set: (value) => change((theme) => (theme.blur[key] = value)) })
  const color = (name: ColorName) => {
    const key = (): keyof ThemeColors => `${current.value.dark ? 'dark' : 'light'}${name}`
    return computed({ get: () => currentTheme.value.colors[key()], set: (value) => change(({ colors }) => (colors[key()] = value)) })
  }

  /** Themes of others say it themselves, until the user chooses. */
  const mode = computed<Settings['theme']>({
    get() {
      const { dark } = currentTheme.value
      return dark === undefined ? (settings.value?.theme ?? 'system') : dark ? 'dark' : 'light'
    },
    set(mode) {
      settings.value?.themeSet(mode)
      if (currentTheme.value.dark === undefined) return
      change((theme) => (theme.dark = undefined))
      // The other windows are to follow at once.
      void save()
    },
  })
  const isDark = computed({ get: () => current.value.dark, set: (dark) => (mode.value = dark ? 'dark' : 'light') })

  /** Gives the colours of the current mode back to the launcher. */
  function resetToDefault() {
    const mode = current.value.dark ? 'dark' : 'light'
    const own = Object.entries(DEFAULT_COLORS).filter(([key]) => key.startsWith(mode))
    change(({ colors }) => Object.assign(colors, Object.fromEntries(own)))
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
    /** Whether the window is dark or light, or as the system is. */
    mode,
    isDark,
    ...barModes,
    backgroundType: value('backgroundType', 'none'),
    backgroundColorOverlay: value('backgroundColorOverlay', false),
    backgroundImageFit: value('backgroundImageFit', 'cover'),
    backgroundImage: computed(() => currentTheme.value.backgroundImage),
    backgroundMusic: computed(() => currentTheme.value.backgroundMusic),
    particleMode: value('particleMode', 'push'),
    volume: value('backgroundVolume', 0),
    font: computed(() => currentTheme.value.font),
    fontSize: value('fontSize', 16),
    blur: blur('background', 0),
    blurCard: blur('card', 22),
    blurSidebar: blur('sideBar', 4),
    blurAppBar: blur('appBar', 4),
    appBarColor: color('AppBarColor'),
    sideBarColor: color('SideBarColor'),
    primaryColor: color('PrimaryColor'),
    backgroundColor: color('Background'),
    infoColor: color('InfoColor'),
    errorColor: color('ErrorColor'),
    warningColor: color('WarningColor'),
    successColor: color('SuccessColor'),
    accentColor: color('AccentColor'),
    cardColor: color('CardColor'),
    resetToDefault,
    importTheme,
    removeTheme,
    /** To others it looks as it does here. */
    exportTheme: (destination: string) =>
      service.exportTheme(serializeTheme({ ...currentTheme.value, dark: current.value.dark }), destination),
    setBackgroundImage,
    clearBackgroundImage,
    addMusic,
    removeMusic,
    setFont,
    resetFont,
  }
}
