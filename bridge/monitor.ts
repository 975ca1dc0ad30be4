import { LaunchServiceKey } from '#shared/services/keys'
import { Emitter } from '#shared/util/Emitter'
import { createServiceChannels } from './client/createServiceChannels.ts'
import { createWindowController } from './client/createWindowController.ts'
import { connect } from './connection.ts'

// The bridge of the window that shows the game's log.

interface GameEvent {
  event: string
  args: unknown[]
}

const connection = connect()

window.windowController = createWindowController(connection)
window.serviceChannels = createServiceChannels(connection)

const games = new Emitter()
let hasAsked = false
let isUpToDate = false

window.gameMonitor = {
  on(event, listener) {
    games.on(event, listener)
    // Games write before this window is there. What they wrote comes as soon as somebody listens.
    if (!hasAsked) void connection.invoke('follow-games')
    hasAsked = true
  },
}
connection.on('games-so-far', (events: GameEvent[]) => {
  for (const { event, args } of events) games.emit(event, ...args)
  isUpToDate = true
})
connection.on('service-event', ({ service, event, args }: GameEvent & { service: string }) => {
  // What happened until then is among "games-so-far".
  if (isUpToDate && service === LaunchServiceKey) games.emit(event, ...args)
})
