import { useEventListener } from '@vueuse/core'
import { UserServiceKey } from '#shared/services/keys'
import { useFailureNotice } from '../content/useFailureNotice.ts'
import { useService } from '../shell/services/useService.ts'

/** Makes an authentication server known whose link is dragged into the window. The sites of these servers have one for that. */
export function useServerLinks() {
  const { addYggdrasilService } = useService(UserServiceKey)
  const watchAction = useFailureNotice()
  useEventListener(document, 'drop', ({ dataTransfer }) => {
    const link = dataTransfer!.getData('text/plain').trim()
    if (link.startsWith('authlib-injector:')) void watchAction(link, addYggdrasilService(link))
  })
}
