import { watch, type Ref } from 'vue'
import { useI18n } from 'vue-i18n'
import type { PeerConnection, PeerState } from '#shared/state/PeerState'
import type { SharedState } from '#shared/state/StateClass'
import { useDialog } from '../shell/dialogs/useDialog.ts'
import { useNotifier } from '../shell/notifications/useNotifier.ts'
import { getPeerName } from './getPeerName.ts'

/** Tells the user when a connected player shares a game, and offers what can be done with it. */
export function useSharingNotice(state: Ref<SharedState<PeerState> | undefined>) {
  const { t } = useI18n()
  const { notify } = useNotifier()
  const { show: download } = useDialog('share-instance')
  const { show: create } = useDialog('add-instance-dialog')

  /** The connections to those whose sharing the user has not seen yet. */
  const unseen = new Set<string>()
  const findConnection = (id: string) => state.value?.connections.find((connection) => connection.id === id)

  /** A notification goes after some seconds, so it waits for a user who is elsewhere. */
  function onShare({ id, manifest }: { id: string; manifest: PeerConnection['sharing'] }) {
    if (!manifest) return
    if (document.hasFocus()) return tell(id)
    window.windowController.flashFrame()
    if (unseen.size === 0) window.addEventListener('focus', tellUnseen, { once: true })
    unseen.add(id)
  }

  function tellUnseen() {
    // Some may share nothing any more.
    for (const id of unseen) if (findConnection(id)?.sharing) tell(id)
    unseen.clear()
  }

  const tell = (id: string) =>
    notify({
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
