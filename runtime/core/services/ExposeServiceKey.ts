import type { ServiceKey } from '#shared/services/ServiceKey'

type ServiceClass = { ServiceKey?: ServiceKey }

/** Gives a service class the key by which pages call it. */
export function ExposeServiceKey(key: ServiceKey<any, any>) {
  return (service: object) => {
    ;(service as ServiceClass).ServiceKey = key
  }
}

export function getServiceKey(service: object): ServiceKey | undefined {
  return (service as ServiceClass).ServiceKey
}
