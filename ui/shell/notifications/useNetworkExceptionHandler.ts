import { NetworkException } from '#shared/exceptions/Exception'
import { useDialog } from '../dialogs/useDialog.ts'
import { useExceptionHandler } from './useExceptionHandlers.ts'
import { useLocaleError } from './useLocaleError.ts'
import type { Notification } from './useNotifier.ts'

/** Notifies the user of network errors that no page shows. */
export function useNetworkExceptionHandler(notify: (notification: Notification) => void) {
  const describe = useLocaleError()
  const { show: askForHelp } = useDialog('feedback')
  useExceptionHandler(NetworkException, (exception) =>
    notify({
      level: 'error',
      title: describe({ name: NetworkException.exceptionName, exception }),
      more: () => askForHelp(),
      // Without a network, many requests fail at once. One notification is enough.
      isLasting: false,
    }),
  )
}
