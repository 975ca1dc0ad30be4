import { shallowRef, toRaw, watch, type Ref } from 'vue'
import { useI18n } from 'vue-i18n'
import type { PeerConnection, PeerState } from '#shared/state/PeerState'
import type { SharedState } from '#shared/state/StateClass'
import { useDialog } from '../shell/dialogs/useDialog.ts'
import { useDialogFor } from '../shell/dialogs/useDialogFor.ts'
import { useNotifier } from '../shell/notifications/useNotifier.ts'
import { getPeerName } from './getPeerName.ts'

/** Shows a notice when a connected player shares an instance, with buttons to install it. */
export function useSharingNotice(state: Ref<SharedState<PeerState> | undefined>) {
  const { t } = useI18n()
  const { notify } = useNotifier()
  const download = useDialogFor('share-instance')
  const create = useDialogFor('add-instance-dialog')

  /** Shared instances without a notice so far, by the id of the connection. */
  const unseen = new Map<string, PeerConnection['sharing']>()
  const findConnection = (id: string) => state.value?.connections.find((connection) => connection.id === id)
  /** The shared instance that the user has opened last, which needs no notice. The window that connects players can also open it. */
  const opened = shallowRef<PeerConnection['sharing']>()
  const isNews = (id: string, manifest: PeerConnection['sharing']) => toRaw(findConnection(id)?.sharing) === manifest && opened.value !== manifest
  const { parameter: downloading } = useDialog('share-instance')
  const { parameter: creating } = useDialog('add-instance-dialog')
  watch([downloading, creating], ([friend, game]) => {
    const id = friend ?? (game?.format === 'peer' && game.connection)
    if (id) opened.value = toRaw(findConnection(id)?.sharing)
  })

  /** Without the focus, the window only asks for attention. The notice follows once the user is back. */
  function onShare({ id, manifest }: { id: string; manifest: PeerConnection['sharing'] }) {
    if (!manifest) return
    if (document.hasFocus()) return tell(id, manifest)
    window.windowController.flashFrame()
    if (unseen.size === 0) window.addEventListener('focus', tellUnseen, { once: true })
    unseen.set(id, manifest)
  }

  function tellUnseen() {
    for (const [id, manifest] of unseen) if (isNews(id, manifest)) tell(id, manifest)
    unseen.clear()
  }

  const tell = (id: string, manifest: PeerConnection['sharing']) =>
    notify({
      isLasting: true,
      isOutdated: () => !isNews(id, manifest),
      avatar: findConnection(id)?.userInfo.avatar,
      title: t('multiplayer.sharingNotificationTitle'),
      body: t('multiplayer.sharingNotificationBody', { name: getPeerName(state.value?.connections ?? [], id) }),
      operations: [
        { text: t('download'), icon: 'download', handler: () => download(id) },
        { text: t('instances.add'), icon: 'add', color: 'primary', handler: () => create({ format: 'peer', connection: id }) },
      ],
    })

  watch(state, (current, _previous, onCleanup) => {
    current?.subscribe('connectionShareManifest', onShare)
    onCleanup(() => current?.unsubscribe('connectionShareManifest', onShare))
  })
}
