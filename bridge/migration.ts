import { Emitter } from '#shared/util/Emitter'
import { createWindowController } from './client/createWindowController.ts'
import { connect } from './connection.ts'

// Bridge of the window that shows the progress while the game data folder is moved.

const connection = connect()
const emitter = new Emitter()
connection.on('migration-event', ({ event, payload }: { event: string; payload: unknown }) => emitter.emit(event, payload))

window.windowController = createWindowController(connection)
window.migration = {
  getProgress: () => connection.invoke('migration-get-progress'),
  on: (event: string, listener: (payload: any) => void) => void emitter.on(event, listener),
}
