import { Readable } from 'node:stream'
import { finished } from 'node:stream/promises'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import type { ProtocolContext } from '../../core/protocol/LauncherProtocolHandler.ts'
import { describePlayer } from './describePlayer.ts'
import { LocalPlayers } from './LocalPlayers.ts'
import { SigningKey } from './SigningKey.ts'

const ROOT = '/yggdrasil'
const SESSIONS = '/sessionserver/session/minecraft'

/**
 * The launcher's own authentication server for offline accounts. An agent in their games asks it for other players and their
 * textures. It checks nobody's identity.
 */
export function pluginYggdrasilHandler(app: LauncherApp) {
  const logger = app.getLogger('YggdrasilServer')
  const key = new SigningKey(app.secretStorage)
  const players = new LocalPlayers(app.registry)
  const getAddress = async () => `http://localhost:${await app.serverPort}${ROOT}`

  async function answerWithPlayer({ response }: ProtocolContext, nameOrId: string, isSigned: boolean) {
    try {
      const player = await players.find(nameOrId)
      response.status = player ? 200 : 204
      if (!player) return
      response.body = JSON.stringify(await describePlayer(player, await getAddress(), isSigned ? key : undefined))
      response.headers['content-type'] = 'application/json'
    } catch (error) {
      logger.warn(`Cannot tell a game about the player ${nameOrId}`, error)
      response.status = 204
    }
  }

  /** Only sends textures of known players: any web page can ask this server, and could otherwise read every URL of the launcher. */
  async function answerWithTexture({ response, handle }: ProtocolContext, name: string) {
    const address = await players.findTexture(name)
    if (address) await handle({ request: { method: 'GET', url: new URL(address), headers: {} }, response, handle })
    else response.status = 404
  }

  app.protocol.registerHandler('tarq', async (context) => {
    const { request, response } = context
    const { pathname, searchParams } = request.url
    if (!pathname.startsWith(ROOT)) return
    const route = pathname.slice(ROOT.length)
    const isRead = request.method === 'GET'

    if (route === '' || route === '/') {
      response.status = 200
      response.body = JSON.stringify(describeServer(await key.getPublicKey()))
    } else if (route === `${SESSIONS}/join` && request.method === 'POST') {
      if (request.body instanceof Readable) await finished(request.body.resume())
      response.status = 204
    } else if (route.startsWith(`${SESSIONS}/hasJoined`) && isRead) {
      await answerWithPlayer(context, searchParams.get('username') ?? '', false)
    } else if (route.startsWith(`${SESSIONS}/profile/`)) {
      await answerWithPlayer(context, route.slice(route.lastIndexOf('/') + 1), searchParams.get('unsigned') === 'false')
    } else if (route.startsWith('/textures/') && isRead) {
      await answerWithTexture(context, route.slice('/textures/'.length))
    } else {
      response.status = 404
    }
  })
}

const describeServer = (signaturePublickey: string) => ({
  meta: { implementationName: 'tarq-offline-server', implementationVersion: '0.0.1', serverName: 'Ostrel Offline Server' },
  skinDomains: ['localhost'],
  signaturePublickey,
})
