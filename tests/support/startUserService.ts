import type { Dispatcher } from 'undici'
import { vi } from 'vitest'
import { pluginOfficialUserApi } from '#runtime/accounts/microsoft/pluginOfficialUserApi'
import { pluginUserTokenStorage } from '#runtime/accounts/pluginUserTokenStorage'
import { UserService } from '#runtime/accounts/UserService'
import { pluginYggdrasilApi } from '#runtime/accounts/yggdrasil/pluginYggdrasilApi'
import { LauncherProtocolHandler } from '#runtime/core/protocol/LauncherProtocolHandler'
import { createLocalServer, listen } from '#runtime/core/protocol/localServer'
import { kClientToken } from '#runtime/core/registry/clientToken'
import { ServiceStateManager } from '#runtime/core/state/ServiceStateManager'
import { createFetch } from '#runtime/network/createFetch'
import { createTestApp } from './createTestApp.ts'

/** The launcher's files and secrets that remain between two starts in a test. */
interface Installation {
  appDataPath: string
  /** Stand-in for the system's keyring: secrets by service and name, separated by a space. */
  secrets: Map<string, string>
  dispatcher: Dispatcher
}

/** Starts the `UserService` with all account systems, like at a start of the launcher. */
export async function startUserService({ appDataPath, secrets, dispatcher }: Installation) {
  const { app, logger, disposers, openWindow } = createTestApp()
  const protocol = new LauncherProtocolHandler()
  const server = createLocalServer(protocol)
  const openInBrowser = vi.fn(async (_url: string) => true)
  Object.assign(app, {
    appDataPath,
    fetch: createFetch(dispatcher, 'launcher'),
    protocol,
    serverPort: listen(server, 0, (port) => port + 1),
    shell: { openInBrowser },
    secretStorage: {
      get: async (service: string, name: string) => secrets.get(`${service} ${name}`),
      async put(service: string, name: string, value: string) {
        if (value) secrets.set(`${service} ${name}`, value)
        else secrets.delete(`${service} ${name}`)
      },
    },
  })
  Object.assign(app.controller, { requireFocus: vi.fn(), getLoginSuccessHTML: () => 'Welcome', getOldSignInText: () => 'Too late' })
  app.registry.register(ServiceStateManager, new ServiceStateManager(app)).register(kClientToken, 'client')
  pluginUserTokenStorage(app)
  void pluginYggdrasilApi(app)
  void pluginOfficialUserApi(app)
  const service = await app.registry.getOrCreate(UserService)
  const { users } = await service.getUserState()
  const { pushes } = openWindow()

  return {
    app,
    service,
    users,
    logger,
    openInBrowser,
    /** Events that the service has sent to windows, each with its arguments. */
    events: () => pushes.filter(([channel]) => channel === 'service-event').map(([, { event, args }]: any) => [event, ...args]),
    async quit() {
      server.close()
      await Promise.all(disposers.map((dispose) => dispose()))
    },
  }
}
