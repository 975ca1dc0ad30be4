import { interface as members } from '@jellybrick/dbus-next'

export const { method, property, signal } = members

/** An object that other programs can call on the D-Bus. */
export class BusInterface extends members.Interface {
  constructor(name: string) {
    super(name)
    // The library's constructor sets these fields. They hide those that the decorators have put on the prototype.
    delete this.$methods
    delete this.$properties
    delete this.$signals
  }
}
