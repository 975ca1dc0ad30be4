import type { DesktopWindow } from '#host/DesktopHost'
import { InternalError } from '#shared/exceptions/AnyError'
import { explainEach } from '../errors/explainEach.ts'
import { getNormalizeException } from '../errors/getNormalizeException.ts'
import { getSerializedError, type SerializedError } from '../errors/getSerializedError.ts'
import type { LauncherApp, LauncherAppPlugin } from '../LauncherApp.ts'
import type { Class } from '../registry/ObjectFactory.ts'
import { isStateObject, ServiceStateManager } from '../state/ServiceStateManager.ts'
import type { AbstractService } from './AbstractService.ts'
import { getServiceKey } from './ExposeServiceKey.ts'
import { kFindService, type FindService } from './findService.ts'
import { StatefulService } from './StatefulService.ts'

type ServiceReply = { result: unknown } | { error: SerializedError | SerializedError[] }

/** Lets pages call these services. The first call creates the service. */
export function pluginServicesHandler(services: Class<AbstractService>[]): LauncherAppPlugin {
  return function pluginServicesHandler(app) {
    const states = new ServiceStateManager(app)
    app.registry.register(ServiceStateManager, states)
    const dispatcher = new ServiceDispatcher(app, services, states)
    const findService: FindService = (key) => dispatcher.getService(key, 'initialize') as Promise<any>
    app.registry.register(kFindService, findService)
    app.controller.handle('service-call', ({ sender }, service: string, method: string, ...args: unknown[]) => dispatcher.call(sender, service, method, args))
  }
}

class ServiceDispatcher {
  private readonly logger
  private readonly registered = new Map<string, Class<AbstractService>>()
  private readonly instances = new Map<string, AbstractService>()

  constructor(
    private readonly app: LauncherApp,
    services: Class<AbstractService>[],
    private readonly states: ServiceStateManager,
  ) {
    this.logger = app.getLogger('Services')
    for (const service of services) {
      const key = getServiceKey(service)
      if (key) this.registered.set(key, service)
    }
  }

  async call(window: DesktopWindow, key: string, method: string, args: unknown[]): Promise<ServiceReply> {
    const isPageThere = this.states.followPage(window)
    let service: AbstractService
    try {
      service = await this.getService(key, method)
      if (!isCallable(service, method)) {
        const message = `Cannot execute service call ${method} from service ${key}. The service doesn't have such method!`
        throw new InternalError('ServiceMethodNotFoundError', message, {}, { method })
      }
    } catch (error) {
      this.logger.error(error as Error)
      return { error: await getSerializedError(error) }
    }

    const startedAt = Date.now()
    let success = false
    try {
      const result = await (service as any)[method](...args)
      success = true
      return { result: isStateObject(result) ? this.states.serializeAndTrack(window, result, isPageThere) : result }
    } catch (error) {
      return { error: await this.describeFailure(error, key, method, args) }
    } finally {
      this.app.emit('service-call-end', key, method, Date.now() - startedAt, success)
    }
  }

  async getService(key: string, method: string): Promise<AbstractService> {
    const existing = this.instances.get(key)
    // Only the first call waits for the service's initialization. Other methods wait by themselves if they have to.
    if (existing) return existing
    const type = this.registered.get(key)
    if (!type) throw new InternalError('ServiceNotFoundError', `Cannot execute service call ${method} from service ${key}.`)
    const service = await this.app.registry.getOrCreate(type)
    this.instances.set(key, service)
    this.logger.log(`Create service ${key}`)
    await service.initialize()
    return service
  }

  private async describeFailure(error: unknown, key: string, method: string, args: unknown[]) {
    const exception = await getNormalizeException(error)
    if (exception) return getSerializedError(exception)

    this.logger.warn(`Error during service call ${key}.${method}:`)
    this.logger.error(error instanceof Error ? error : createUnknownError(error), key)
    const record = await getSerializedError(await explainEach(error))
    // The page gets its arguments back with the error. They may contain a password, so they are not logged.
    return Array.isArray(record) ? record : { ...record, payload: args, serviceMethod: method }
  }
}

/** Pages can only call methods that the service's own class declares, not those of the base classes. */
function isCallable(service: AbstractService, method: string): boolean {
  const declared = method in Object.getPrototypeOf(service) && !(method in StatefulService.prototype)
  return declared && typeof (service as any)[method] === 'function'
}

function createUnknownError(thrown: unknown) {
  return new InternalError('ServiceUnknownError', typeof thrown === 'string' ? thrown : JSON.stringify(thrown))
}
