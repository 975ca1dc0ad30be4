import { createServiceChannels } from './client/createServiceChannels.ts'
import { createTaskMonitor } from './client/createTaskMonitor.ts'
import { createWindowController } from './client/createWindowController.ts'
import { connect } from './connection.ts'

// Bridge of the main window, and of the windows that its pages open.

const connection = connect()

window.windowController = createWindowController(connection)
window.serviceChannels = createServiceChannels(connection)
window.taskMonitor = createTaskMonitor(connection)
window.bootstrap = {
  preset: () => connection.invoke('preset'),
  bootstrap: (...args) => connection.invoke('bootstrap', ...args),
}
