import type { ServiceKey } from '#shared/services/ServiceKey'

type ServiceClass = { ServiceKey?: ServiceKey }

/** Sets the key with which pages call a service. */
export function ExposeServiceKey(key: ServiceKey<any, any>) {
  return (service: object) => {
    ;(service as ServiceClass).ServiceKey = key
  }
}

export function getServiceKey(service: object): ServiceKey | undefined {
  return (service as ServiceClass).ServiceKey
}
