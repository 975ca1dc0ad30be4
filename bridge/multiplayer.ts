import type { Multiplayer } from '#shared/bridge/globals'
import { PeerServiceKey } from '#shared/services/keys'
import type { PeerConnector } from '#shared/services/PeerService'
import { Emitter } from '#shared/util/Emitter'
import { connectPlayers } from './client/connectPlayers.ts'
import { createListenable } from './client/createListenable.ts'
import { createServiceChannels } from './client/createServiceChannels.ts'
import { createWindowController } from './client/createWindowController.ts'
import { connect } from './connection.ts'

// Bridge of the window that connects players.

const connection = connect()

window.windowController = createWindowController(connection)
window.serviceChannels = createServiceChannels(connection)

const service = window.serviceChannels.open(PeerServiceKey)
const emitter = new Emitter()
service.on('lan', (port) => emitter.emit('lan', port))

window.multiplayer = createListenable(emitter, {
  initiate: () => service.call('initiate'),
  setRemoteDescription: (remote) => service.call('setRemoteDescription', remote),
  drop: (id) => service.call('drop', id),
  refreshNat: () => service.call('refreshNat'),
  setUserInfo: (info) => service.call('setUserInfo', info),
  joinGroup: (id) => service.call('joinGroup', id),
  leaveGroup: () => service.call('leaveGroup'),
  setPreferences: (preferences) => service.call('setPreferences', preferences),
} satisfies PeerConnector) as Multiplayer

connection.on('multiplayer-browser', connectPlayers)
