import type { Ref } from 'vue'
import { useI18n } from 'vue-i18n'
import { useRouter } from 'vue-router'
import type { Instance } from '#shared/instances/Instance'
import type { InstanceUpstream } from '#shared/instances/InstanceUpstream'
import { BaseServiceKey, InstanceServiceKey, LaunchServiceKey } from '#shared/services/keys'
import { toGameFileName } from '#shared/util/fileNames'
import { useFailureNotice } from '../content/useFailureNotice.ts'
import { copyServerModChoices } from '../instance/mods/serverModChoices.ts'
import { useDialog } from '../shell/dialogs/useDialog.ts'
import { kShowingDialog } from '../shell/dialogs/useShowingDialogState.ts'
import type { ContextMenuItem } from '../shell/menus/useContextMenu.ts'
import { injection } from '../shell/models/injection.ts'
import { kEnvironment } from '../shell/models/useEnvironment.ts'
import { kInstance } from '../shell/models/useInstance.ts'
import { kUserContext } from '../shell/models/useUserContext.ts'
import { useNotifier } from '../shell/notifications/useNotifier.ts'
import { goTo } from '../shell/page/goTo.ts'
import { useService } from '../shell/services/useService.ts'
import { SEPARATOR } from '../shell/util/basename.ts'
import { kInstanceLaunch } from './useInstanceLaunch.ts'

export function useInstanceContextMenuItems(instance: Ref<Instance | undefined>): () => ContextMenuItem[] {
  const { t } = useI18n()
  const { getDesktopDirectory, showItemInDirectory } = useService(BaseServiceKey)
  const { duplicateInstance } = useService(InstanceServiceKey)
  const { createLaunchShortcut } = useService(LaunchServiceKey)
  const { path: selected, instances, select } = injection(kInstance)
  const { userProfile } = injection(kUserContext)
  const environment = injection(kEnvironment)
  const { isServing, isStopping, kill } = injection(kInstanceLaunch)
  const { isOccupied } = injection(kShowingDialog)
  const { show: showDeleteDialog } = useDialog('delete-instance')
  const { show: showExport } = useDialog('export')
  const { show: showServerExport } = useDialog('export-server')
  const { show: showServerLaunch } = useDialog('launch-server')
  const router = useRouter()
  const { notify } = useNotifier()
  const watchAction = useFailureNotice()

  /** Leaves the settings page before another instance is selected, as unsaved settings would be lost. Returns false if the user stays there. */
  const canSelect = async (path: string) => path === selected.value || router.currentRoute.value.path !== '/base-setting' || (await goTo(router, '/home'))
  const open = async (show: (path: string) => void, path: string) => (await canSelect(path)) && show(path)

  async function duplicate(path: string) {
    const before = selected.value
    try {
      const copy = await duplicateInstance(path)
      const [original, made] = [path, copy].map((sought) => instances.value.find((each) => each.path === sought))
      if (original && made) copyServerModChoices(original, made)
      // Copying takes a while. If the user is doing something else by now, the copy is not selected, as that would close open dialogs.
      if (copy && selected.value === before && !isOccupied.value && (await canSelect(copy))) select(copy)
    } catch (error) {
      // Tell the user that the copy failed. It may be incomplete, which the user would only notice much later.
      notify({ level: 'error', title: t('instance.duplicate'), error })
    }
  }

  async function createShortcut({ name, path: instancePath, icon }: Instance) {
    const ending = environment.value?.os === 'windows' ? '.lnk' : '.desktop'
    const { filePath: destination } = await window.windowController.showSaveDialog({
      title: t('launch.createShortcut'),
      defaultPath: (await getDesktopDirectory()) + SEPARATOR + toGameFileName(name) + ending,
    })
    if (!destination) return
    await watchAction(t('launch.createShortcut'), createLaunchShortcut({ icon, instancePath, destination, userId: userProfile.value.id }))
  }

  /**
   * Stops the server of an instance. If it is already stopping, ends it by force and says so: many users click again, as nothing shows that
   * the server is still saving its worlds.
   */
  function stopServer(path: string) {
    if (isStopping(path)) notify({ level: 'info', title: t('launch.killServer'), body: t('launchStatus.exitByForce') })
    void kill('server', path)
  }

  async function changeIcon(path: string) {
    if (!(await canSelect(path))) return
    select(path)
    await router.push({ path: '/base-setting', query: { changeIcon: 'true' } })
  }

  async function upgrade(path: string, storePage: string) {
    if (await goTo(router, { path: storePage, query: { game: path } })) select(path)
  }

  return () => {
    if (!instance.value) return []
    const { name, path, upstream } = instance.value
    const storePage = upstream && getStorePage(upstream)
    return [
      { text: t('instance.showInstance', { file: path }), icon: 'folder', onClick: () => void showItemInDirectory(path) },
      { text: t('instance.delete'), icon: 'delete', color: 'red', onClick: () => showDeleteDialog({ name, path }) },
      { text: t('instance.duplicate'), icon: 'file_copy', onClick: () => void duplicate(path) },
      // The launcher cannot create shortcuts on macOS.
      ...(environment.value?.os === 'osx' ? [] : [{ text: t('launch.createShortcut'), icon: 'add_link', onClick: () => void createShortcut(instance.value!) }]),
      { text: t('instance.changeIcon'), icon: 'image', onClick: () => void changeIcon(path) },
      ...(storePage ? [{ text: t('upstream.update'), icon: 'upgrade', onClick: () => void upgrade(path, storePage) }] : []),
      { text: t('modpack.export'), icon: 'archive', onClick: () => void open(showExport, path) },
      { text: t('server.export'), icon: 'dns', onClick: () => void open(showServerExport, path) },
      isServing(path)
        ? { text: t('launch.killServer'), icon: 'stop', onClick: () => stopServer(path) }
        : { text: t('instance.launchServer'), icon: 'play_arrow', onClick: () => void open(showServerLaunch, path) },
    ]
  }
}

/** Returns the page of the store with the other versions of a modpack. */
function getStorePage(upstream: InstanceUpstream): string | undefined {
  if (upstream.type === 'modrinth-modpack') return `/store/modrinth/${upstream.projectId}`
  if (upstream.type === 'curseforge-modpack') return `/store/curseforge/${upstream.modId}`
  return upstream.type === 'ftb-modpack' ? `/store/ftb/${upstream.id}` : undefined
}
