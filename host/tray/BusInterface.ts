import { interface as members } from '@jellybrick/dbus-next'

export const { method, property, signal } = members

/** An object that other programs can call on the D-Bus. */
export class BusInterface extends members.Interface {
  constructor(name: string) {
    super(name)
    // These fields, set by the library's constructor, hide those that the decorators have put on the prototype.
    delete this.$methods
    delete this.$properties
    delete this.$signals
  }
}
