import { describe, expect, test } from 'vitest'
import type { UserProfile } from '../accounts/UserProfile.ts'
import { ResourceUpdateKind, type Resource } from '../resources/Resource.ts'
import type { InstanceSaveMetadata } from '../saves/Save.ts'
import { EMPTY_VERSION } from '../versions/VersionHeader.ts'
import { GameOptionsState } from './GameOptionsState.ts'
import { JavaState } from './JavaState.ts'
import { LocalVersions } from './LocalVersions.ts'
import { ModpackState } from './ModpackState.ts'
import { PeerState, type PeerConnection } from './PeerState.ts'
import { ResourceState } from './ResourceState.ts'
import { Saves } from './Saves.ts'
import { ServerInfoState } from './ServerInfoState.ts'
import { UserState } from './UserState.ts'

test('files of a folder come, change and go', () => {
  const file = (path: string, hash: string, name = path) => ({ path, hash, name, metadata: { forge: { modid: path } } }) as unknown as Resource
  const state = new ResourceState()
  state.filesUpdates([
    [file('a', '1'), ResourceUpdateKind.Upsert],
    [file('b', '1'), ResourceUpdateKind.Upsert],
    [file('c', '2'), ResourceUpdateKind.Upsert],
  ])
  const before = state.files
  state.filesUpdates([
    [file('c', '3', 'new'), ResourceUpdateKind.Upsert],
    ['nowhere', ResourceUpdateKind.Remove],
    ['b', ResourceUpdateKind.Remove],
    [
      [
        {
          hash: '1',
          metadata: { name: 'known', forge: '' as never, modrinth: { projectId: 'p', versionId: 'v' } },
          icons: ['i'],
        },
      ],
      ResourceUpdateKind.Update,
    ],
  ])
  expect(state.files).not.toBe(before)
  expect(state.files).toEqual([
    {
      path: 'a',
      hash: '1',
      name: 'known',
      icons: ['i'],
      metadata: { name: 'known', forge: { modid: 'a' }, modrinth: { projectId: 'p', versionId: 'v' } },
    },
    file('c', '3', 'new'),
  ])
})

test('a world keeps what its update does not mention', () => {
  const state = new Saves()
  state.instanceSaveUpdate({ path: 'a', levelName: 'A', mode: 1 } as InstanceSaveMetadata)
  state.instanceSaveUpdate({ path: 'a', mode: 0 } as InstanceSaveMetadata)
  state.instanceSaveUpdate({ path: 'b' } as InstanceSaveMetadata)
  state.instanceSaveRemove('b')
  expect(state.saves).toEqual([{ path: 'a', levelName: 'A', mode: 0 }])
})

test('game options reach only the fields that are options', () => {
  const state = Object.assign(new GameOptionsState(), { id: 'state' })
  state.gameOptionsSet({ lang: 'de_de', renderDistance: 8, maxFps: 60, id: 'other' })
  expect(state).toMatchObject({ lang: 'de_de', renderDistance: 8, id: 'state', shaderPack: '' })
  expect(state).not.toHaveProperty('maxFps')
})

test('a Java runtime keeps its processor when the news has none', () => {
  const state = new JavaState()
  state.javaUpdate({ path: 'a', version: '17.0.1', majorVersion: 17, valid: true, arch: 'x64' })
  state.javaUpdate([
    { path: 'a', version: '17.0.2', majorVersion: 17, valid: false, arch: '' },
    { path: 'b', version: '8', majorVersion: 8, valid: true },
  ])
  state.javaRemove(state.all[1])
  expect(state.all).toEqual([{ path: 'a', version: '17.0.2', majorVersion: 17, valid: false, arch: 'x64' }])
})

test('an account keeps its authority, and a game profile gets textures', () => {
  const user = { id: 'u', username: 'a', authority: 'x://dev', profiles: {}, selectedProfile: '' } as unknown as UserProfile
  const state = new UserState()
  state.userProfile({ ...user })
  state.userProfile({ ...user, username: 'b', authority: 'other' })
  state.gameProfileUpdate({ userId: 'u', profile: { id: 'p', name: 'Steve' } })
  state.gameProfileUpdate({ userId: 'nobody', profile: { id: 'p', name: 'Steve' } })
  expect(state.users).toEqual({
    u: expect.objectContaining({
      username: 'b',
      authority: 'x://dev',
      profiles: { p: { id: 'p', name: 'Steve', textures: { SKIN: { url: '' } } } },
    }),
  })
})

test('new versions are sorted in, known ones replaced in place', () => {
  const version = (id: string, forge = '') => ({ ...EMPTY_VERSION, id, forge })
  const state = new LocalVersions()
  state.localVersions([version('1.21'), version('1.19')])
  state.localVersionAdd(version('1.21', 'new'))
  expect(state.local.map(({ id, forge }) => id + forge)).toEqual(['1.21new', '1.19'])
  state.localVersionAdd(version('1.20.1'))
  expect(state.local.map(({ id }) => id)).toEqual(['1.19', '1.20.1', '1.21'])
  expect(state.local.every(Object.isFrozen)).toBe(true)
  state.serverProfileAdd({ id: 's', minecraft: '1.19' })
  state.serverProfileAdd({ id: 's', minecraft: '1.20' })
  expect(state.servers).toEqual([{ id: 's', minecraft: '1.20' }])
})

test('a modpack that failed is no longer ready', () => {
  const state = new ModpackState()
  state.modpackFiles([{ path: 'a', hashes: {} }])
  state.modpackError('broken')
  expect(state).toMatchObject({ ready: false, error: 'broken', files: [{ path: 'a' }] })
})

test('servers start with an unknown status', () => {
  const state = new ServerInfoState()
  state.instanceServerInfos([{ ip: 'a', name: 'A', hidden: true } as never])
  expect(state.serverInfos).toEqual([{ ip: 'a', name: 'A', status: expect.objectContaining({ ping: 0 }) }])
})

describe('peer connections', () => {
  const create = () => {
    const state = new PeerState()
    state.connectionAdd({ id: 'a', triedIceServers: [] as unknown[] } as PeerConnection)
    state.connectionAdd({ id: 'a', ping: 5 } as PeerConnection)
    return state
  }
  const [first, second] = [{ urls: 'first' }, { urls: 'second' }]

  test('a server counts as tried when it is left, or at once', () => {
    const state = create()
    state.connectionIceServerSet({ id: 'a', iceServer: first })
    expect(state.connections).toEqual([{ id: 'a', iceServer: first, triedIceServers: [] }])
    state.connectionIceServerSet({ id: 'a', iceServer: second })
    expect(state.connections[0]).toMatchObject({ iceServer: second, triedIceServers: [first] })
    state.connectionIceServersSet({ id: 'a', iceServer: first })
    expect(state.connections[0]).toMatchObject({ iceServer: first, triedIceServers: [first, first] })
  })

  test('news of an unknown connection changes nothing', () => {
    const state = create()
    state.connectionPing({ id: 'b', ping: 1 })
    state.connectionIceServerSet({ id: 'b', iceServer: first })
    expect(state.connections).toEqual([{ id: 'a', triedIceServers: [] }])
  })
})
