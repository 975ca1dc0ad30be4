import { gunzipSync } from 'node:zlib'
import { onTestFinished, vi } from 'vitest'
import { LanGames } from '#runtime/peers/games/LanGames'
import { PeerHub } from '#runtime/peers/PeerHub'
import type { InstanceManifest } from '#shared/instances/InstanceManifest'
import { PeerState, type PeerConnection } from '#shared/state/PeerState'
import { createTestFolder } from './folders.ts'

const hubs: PeerHub[] = []

/** Stand-in for the search of relay servers and routers. It finds none, so that all connections stay on this machine. */
const noOutside = {
  relayChoice: { allowTurn: false, preferredTurn: '' },
  look: async () => {},
  getIceServers: async () => [],
  openPort: async () => undefined,
  closePort: async () => {},
  end: async () => {},
}

/** Closes all connections that a test created. */
export const endPeerSides = () => Promise.all(hubs.splice(0).map((hub) => hub.end()))

/**
 * Creates a player for tests: what a launcher's process for connections runs, with the state that windows would show.
 * @param callBrowser opens a URL in the browser that holds the connections
 */
export async function createPeerSide(name: string, callBrowser?: (address: string) => void) {
  const state = new PeerState()
  const side = { state, filePort: 0, openPorts: new Set<number>() }
  const host = {
    commit: (mutation: string, payload: unknown) => (state as any)[mutation](structuredClone(payload)),
    lan: ({ port }: { port: number }) => side.openPorts.add(port),
    'multiplayer-port': (port: number) => (side.filePort = port),
    getNetwork: () => ({ proxy: '' }),
    'multiplayer-browser': callBrowser,
    log: () => {},
  }
  const hub = new PeerHub(
    { call: async (method: string, ...args: unknown[]) => (host as any)[method](...args) } as any,
    `secret of ${name}`,
    createTestFolder(),
    noOutside,
  )
  hubs.push(hub)
  await hub.start()
  if (callBrowser) await hub.setPreferences({ kernel: 'webrtc', allowTurn: false, preferredTurn: '' })
  const textures = { SKIN: { url: 'http://192.168.0.1/' } }
  await hub.setUserInfo({ id: name, name, avatar: `https://skins.example.com/${name}`, textures, userId: 'name@mail' } as any)
  const connection = () => state.connections[0] as PeerConnection | undefined
  /** Returns the manifest of the instance that the other player shares, as a page receives it. */
  const readManifest = async (): Promise<InstanceManifest | undefined> => {
    const packed = await hub.getSharedManifest(connection()!.id)
    return packed && JSON.parse(`${gunzipSync(packed)}`)
  }
  return Object.assign(side, { hub, connection, readManifest })
}

/** Makes launchers ignore games on the local network. For tests that count ports: real games may be running on this machine. */
export function hearNoGames() {
  const listen = vi.spyOn(LanGames.prototype, 'listen').mockImplementation(() => {})
  onTestFinished(() => listen.mockRestore())
}
