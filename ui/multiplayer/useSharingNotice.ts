import { watch, type Ref } from 'vue'
import { useI18n } from 'vue-i18n'
import type { PeerConnection, PeerState } from '#shared/state/PeerState'
import type { SharedState } from '#shared/state/StateClass'
import { useDialog } from '../shell/dialogs/useDialog.ts'
import { useNotifier, type Notification } from '../shell/notifications/useNotifier.ts'
import { getPeerName } from './getPeerName.ts'

/** Tells the user when a connected player shares a game, and offers what can be done with it. */
export function useSharingNotice(state: Ref<SharedState<PeerState> | undefined>) {
  const { t } = useI18n()
  const { notify } = useNotifier()
  const { show: download } = useDialog('share-instance')
  const { show: create } = useDialog('add-instance-dialog')

  function onShare({ id, manifest }: { id: string; manifest: PeerConnection['sharing'] }) {
    if (!manifest) return
    const connections = state.value?.connections ?? []
    notifyWhenSeen({
      avatar: connections.find((connection) => connection.id === id)?.userInfo.avatar,
      title: t('multiplayer.sharingNotificationTitle'),
      body: t('multiplayer.sharingNotificationBody', { name: getPeerName(connections, id) }),
      operations: [
        { text: t('download'), icon: 'download', handler: () => download(id) },
        { text: t('instances.add'), icon: 'add', color: 'primary', handler: () => create({ format: 'peer', connection: id }) },
      ],
    })
  }

  /** A notification goes after some seconds, so it waits for a user who is elsewhere. */
  function notifyWhenSeen(notification: Notification) {
    if (document.hasFocus()) return notify(notification)
    window.windowController.flashFrame()
    window.addEventListener('focus', () => notify(notification), { once: true })
  }

  watch(state, (current, _previous, onCleanup) => {
    current?.subscribe('connectionShareManifest', onShare)
    onCleanup(() => current?.unsubscribe('connectionShareManifest', onShare))
  })
}
