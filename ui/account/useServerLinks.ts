import { useEventListener } from '@vueuse/core'
import { UserServiceKey } from '#shared/services/keys'
import { useFailureNotice } from '../content/useFailureNotice.ts'
import { useService } from '../shell/services/useService.ts'

/** Adds an authentication server when its link is dropped on the window. The websites of these servers have such links. */
export function useServerLinks() {
  const { addYggdrasilService } = useService(UserServiceKey)
  const watchAction = useFailureNotice()
  useEventListener(document, 'drop', ({ dataTransfer }) => {
    const link = dataTransfer!.getData('text/plain').trim()
    if (link.startsWith('authlib-injector:')) void watchAction(link, addYggdrasilService(link))
  })
}
