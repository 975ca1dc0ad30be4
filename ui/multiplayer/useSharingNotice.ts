import { toRaw, watch, type Ref } from 'vue'
import { useI18n } from 'vue-i18n'
import type { PeerConnection, PeerState } from '#shared/state/PeerState'
import type { SharedState } from '#shared/state/StateClass'
import { useDialogFor } from '../shell/dialogs/useDialogFor.ts'
import { useNotifier } from '../shell/notifications/useNotifier.ts'
import { getPeerName } from './getPeerName.ts'

/** Tells the user when a connected player shares a game, and offers what can be done with it. */
export function useSharingNotice(state: Ref<SharedState<PeerState> | undefined>) {
  const { t } = useI18n()
  const { notify } = useNotifier()
  const download = useDialogFor('share-instance')
  const create = useDialogFor('add-instance-dialog')

  /** What the user has not heard of yet, by the connection to the player who shares it. */
  const unseen = new Map<string, PeerConnection['sharing']>()
  const findConnection = (id: string) => state.value?.connections.find((connection) => connection.id === id)
  const isShared = (id: string, manifest: PeerConnection['sharing']) => toRaw(findConnection(id)?.sharing) === manifest

  /** A notification goes after some seconds, so it waits for a user who is elsewhere. */
  function onShare({ id, manifest }: { id: string; manifest: PeerConnection['sharing'] }) {
    if (!manifest) return
    if (document.hasFocus()) return tell(id, manifest)
    window.windowController.flashFrame()
    if (unseen.size === 0) window.addEventListener('focus', tellUnseen, { once: true })
    unseen.set(id, manifest)
  }

  function tellUnseen() {
    for (const [id, manifest] of unseen) if (isShared(id, manifest)) tell(id, manifest)
    unseen.clear()
  }

  const tell = (id: string, manifest: PeerConnection['sharing']) =>
    notify({
      isLasting: true,
      isOutdated: () => !isShared(id, manifest),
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
