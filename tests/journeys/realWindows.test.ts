/*
 * Opens two real browser windows on a desktop host that runs inside the test process, and compares
 * the state each window holds with the state of the service. Messages from the windows go to the
 * handlers of the test app, and its broadcasts go back to the windows. Each page sends an empty
 * report once its changes are made, and its copy of the state when the test emits 'settled'. The
 * last part checks that a watched state is given up after both windows have let go of it, be it by
 * closing or by loading another page.
 */
import { join } from 'node:path'
import { expect, vi } from 'vitest'
import { createDesktopHost } from '#host/createDesktopHost'
import type { LauncherApp } from '#runtime/core/LauncherApp'
import { Inject } from '#runtime/core/registry/Inject'
import { LauncherAppKey } from '#runtime/core/registry/keys'
import { AbstractService } from '#runtime/core/services/AbstractService'
import { ExposeServiceKey } from '#runtime/core/services/ExposeServiceKey'
import { pluginServicesHandler } from '#runtime/core/services/pluginServicesHandler'
import { ServiceStateManager } from '#runtime/core/state/ServiceStateManager'
import { createTemplate } from '#shared/instances/Instance'
import { InstanceState } from '#shared/state/InstanceState'
import { ResourceState } from '#shared/state/ResourceState'
import type { SharedState } from '#shared/state/StateClass'
import { journey } from '../driver/journey.ts'
import { createTestApp } from '../support/createTestApp.ts'

/**
 * The page opens the service by this name, so it has to match the one passed to
 * `serviceChannels.open` in the script.
 */
@ExposeServiceKey('StateService')
class StateService extends AbstractService {
  readonly instances: SharedState<InstanceState>
  /**
   * Handed over with the watched state in `watchMods`; its calls show when the last window has let
   * go of that state.
   */
  readonly stopWatching = vi.fn()
  readonly reports: object[] = []

  constructor(
    @Inject(LauncherAppKey) app: LauncherApp,
    @Inject(ServiceStateManager) private readonly states: ServiceStateManager,
  ) {
    super(app)
    this.instances = states.registerStatic(new InstanceState(), 'InstanceService')
  }

  async getInstances() {
    return this.instances
  }

  async getTemplate() {
    return createTemplate()
  }

  async watchMods() {
    // Both windows ask for the same key, and the test expects a single call of `stopWatching` for
    // the two of them.
    return this.states.registerOrGet('instance-mods:///a', async () => [new ResourceState(), this.stopWatching])
  }

  async report(copy: object) {
    this.reports.push(copy)
  }
}

/** Page for the test that changes random instances as fast as it can, and then reports its copy of the state. */
const page = `<script type="module">
  const service = serviceChannels.open('StateService')
  // Kept, as the page releases a state that the garbage collector has taken.
  window.mods = await service.call('watchMods')
  const instances = await service.call('getInstances')
  const template = await service.call('getTemplate')
  const random = (limit) => Math.floor(Math.random() * limit)
  for (let change = 0; change < 2000; change++) {
    const path = '/games/' + random(20)
    const action = random(9)
    if (action < 2) instances.instanceAdd({ ...template, path })
    else if (action === 2) instances.instanceRemove(path)
    else if (action === 3) instances.instanceMove({ from: path, to: '/moved/' + change })
    else instances.instanceEdit({ path, java: action < 6 ? undefined : 'java' + change, runtime: { minecraft: '1.' + random(20) } })
    if (change % 40 === 0) await new Promise((resolve) => setTimeout(resolve))
  }
  window.report = async () => service.call('report', await service.call('getInstances'))
  serviceChannels.open('StateService').on('settled', window.report)
  await service.call('report', {})
</script>`

journey('windows hold what the main process holds, and let go of it when they are closed or show another page', async ({ display, home }) => {
  vi.stubEnv('DISPLAY', display.name)
  vi.stubEnv('HOME', home.folder)
  // Quitting the host ends in `process.exit`, which would stop the test runner. The mock also lets
  // the last step wait for that call.
  vi.spyOn(process, 'exit').mockReturnValue(undefined as never)
  const host = createDesktopHost({
    name: 'test',
    title: 'Test',
    version: '1.0.0',
    trustedOrigin: 'http://test.runtime',
    lastingFiles: 'http://test.runtime/lasting/',
    pageProgramFolder: join(import.meta.dirname, '../../dist/bridge'),
  })
  // Any address that does not end in "/work" gets an empty page, so loading "/empty" leaves the
  // window open but replaces the page that held the states.
  host.setRequestHandler(async ({ url }) => ({ status: 200, headers: { 'content-type': 'text/html' }, body: url.endsWith('/work') ? page : '' }))

  const { app, handlers } = createTestApp()
  pluginServicesHandler([StateService])(app, app.builtinAppManifest)
  app.controller.broadcast = (channel, ...args) => host.getWindows().forEach((window) => window.send(channel, ...args))
  const open = () =>
    host.createWindow({
      title: 'Test',
      url: 'http://test.runtime/work',
      bridge: 'main',
      width: 400,
      height: 300,
      onMessage: (channel, args, sender) => handlers.get(channel)!({ sender } as never, ...args),
    })
  try {
    const windows = [await open(), await open()]
    const service = await app.registry.getOrCreate(StateService)
    // The page does not await its changes, so two empty reports tell that both loops have ended.
    // They are dropped before 'settled' asks for the real copies.
    await vi.waitFor(() => expect(service.reports).toHaveLength(2), 60_000)
    service.reports.length = 0
    service.emit('settled')
    await vi.waitFor(() => expect(service.reports).toHaveLength(2), 5000)
    // Without this, two empty lists would count as equal.
    expect(service.instances.instances.length).toBeGreaterThan(5)
    const { id, all, instances } = service.instances
    // The strict comparison also tells a missing key from one that is undefined, which matters as
    // actions 4 and 5 set `java` to undefined.
    for (const report of service.reports) expect(report).toStrictEqual({ id, all, instances })

    await windows[0]!.close()
    // The second window still holds the state here.
    expect(service.stopWatching).not.toHaveBeenCalled()
    await windows[1]!.loadUrl('http://test.runtime/empty')
    await vi.waitFor(() => expect(service.stopWatching).toHaveBeenCalledTimes(1))
  } finally {
    host.quit()
    await vi.waitFor(() => expect(process.exit).toHaveBeenCalled(), 60_000)
  }
})
