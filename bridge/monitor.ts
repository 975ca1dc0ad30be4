import { LaunchServiceKey } from '#shared/services/keys'
import { createServiceChannels } from './client/createServiceChannels.ts'
import { createWindowController } from './client/createWindowController.ts'
import { connect } from './connection.ts'

// The bridge of the window that shows the game's log.

const connection = connect()

window.windowController = createWindowController(connection)
window.serviceChannels = createServiceChannels(connection)
const launchService = window.serviceChannels.open(LaunchServiceKey)
window.gameMonitor = { on: (event, listener) => void launchService.on(event as never, listener) }
