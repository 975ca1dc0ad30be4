import { interface as members } from '@jellybrick/dbus-next'

export const { method, property, signal } = members

/** What an object offers to other programs on the bus. */
export class BusInterface extends members.Interface {
  constructor(name: string) {
    super(name)
    // The library's own constructor hides what the decorators have noted on the class.
    delete this.$methods
    delete this.$properties
    delete this.$signals
  }
}
