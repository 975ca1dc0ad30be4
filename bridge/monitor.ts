import { LaunchServiceKey } from '#shared/services/keys'
import type { LaunchServiceEvents } from '#shared/services/LaunchService'
import { Emitter } from '#shared/util/Emitter'
import { createServiceChannels } from './client/createServiceChannels.ts'
import { createWindowController } from './client/createWindowController.ts'
import { connect } from './connection.ts'

// Bridge of the window that shows the game's log.

interface GameEvent {
  event: string
  args: unknown[]
}

const connection = connect()

window.windowController = createWindowController(connection)
window.serviceChannels = createServiceChannels(connection)

const launches = window.serviceChannels.open(LaunchServiceKey)
const games = new Emitter()
let hasAsked = false
let isUpToDate = false

window.gameMonitor = {
  on(event, listener) {
    if (!games.hasListeners(event)) {
      // Earlier events arrive with "games-so-far".
      launches.on(event as keyof LaunchServiceEvents, (...args: unknown[]) => isUpToDate && games.emit(event, ...args))
    }
    games.on(event, listener)
    // Games start to write before this window exists. Earlier output is requested once the page has added all its listeners.
    if (!hasAsked) queueMicrotask(() => void connection.invoke('follow-games'))
    hasAsked = true
  },
}
connection.on('games-so-far', (events: GameEvent[]) => {
  for (const { event, args } of events) games.emit(event, ...args)
  isUpToDate = true
})
