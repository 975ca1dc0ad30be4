/*
 * Checks how instance records are added, moved, edited and removed. `createState` fills a new
 * state through `instanceAdd`, the mutations then run on it, and the expectations read the result
 * from `all` and `instances`. The first test follows the same records through both collections,
 * the table below it covers the rules of `instanceEdit` for single properties.
 */
import { expect, test } from 'vitest'
import { createTemplate, type Instance } from '../instances/Instance.ts'
import { InstanceState, type InstanceEdit } from './InstanceState.ts'

/**
 * Instances without a path of their own get "/a", so two of them collide.
 */
const createState = (...instances: Partial<Instance>[]) => {
  const state = new InstanceState()
  for (const instance of instances) state.instanceAdd({ ...createTemplate(), path: '/a', ...instance })
  return state
}

test('an instance is one record, whether it is found by its path or in the list', () => {
  // The second instance also has the path "/a" and is ignored: two of three remain, and the name
  // is still "first".
  const state = createState({ name: 'first' }, { name: 'second' }, { path: '/b' })
  expect(state.instances.map(({ path, name }) => [path, name])).toEqual([
    ['/a', 'first'],
    ['/b', ''],
  ])
  state.instanceEdit({ path: '/a', name: 'new' })
  state.instanceMove({ from: '/a', to: '/c' })
  // No instance has this path, so the move must leave the record at "/b" alone.
  state.instanceMove({ from: '/nowhere', to: '/b' })
  expect(state.all['/c'].name).toBe('new')
  expect(Object.values(state.all)).toHaveLength(2)
  // `toBe` compares identity. An equal copy would fail, as a later edit of one would not show in
  // the other.
  expect(state.instances[0]).toBe(state.all['/c'])
  state.instanceRemove('/c')
  expect([Object.keys(state.all), state.instances.map(({ path }) => path)]).toEqual([['/b'], ['/b']])
})

const old = { minecraft: '1.19.2', forge: '43.2.0', fabricLoader: '0.14.21' }

// Each row holds the rule, the instance before, the edit, and the properties expected afterwards.
test.each<[string, Partial<Instance>, Omit<InstanceEdit, 'path'>, Partial<Instance>]>([
  ['name may be emptied, description not', { name: 'a', description: 'b' }, { name: '', description: '' }, { name: '', description: 'b' }],
  [
    'another game drops the loaders made for the old one',
    { runtime: old },
    { runtime: { minecraft: '1.20.1' } },
    { runtime: { minecraft: '1.20.1', forge: '', neoForged: '', liteloader: '', optifine: '', fabricLoader: '0.14.21' } },
  ],
  [
    'a loader that comes with the other game stays',
    { runtime: old },
    { runtime: { forge: '47.1.0', minecraft: '1.20.1' } },
    { runtime: expect.objectContaining({ minecraft: '1.20.1', forge: '47.1.0' }) },
  ],
  ['the same game drops nothing', { runtime: old }, { runtime: { minecraft: '1.19.2' } }, { runtime: old }],
  ['no memory of its own is not that of all games', { maxMemory: 4096 }, { maxMemory: 0 }, { maxMemory: 0 }],
  [
    'a server without a host keeps the old one',
    { server: { host: 'mc.example', port: 25565 } },
    { server: { host: '', port: 25566 } },
    { server: { host: 'mc.example', port: 25566 } },
  ],
  ['a server is cleared', { server: { host: 'mc.example' } }, { server: null }, { server: null }],
  [
    'launch settings go back to the global ones',
    { showLog: true, preExecuteCommand: 'a', vmOptions: ['-a'], assignMemory: 'auto' },
    { showLog: undefined, preExecuteCommand: undefined, vmOptions: undefined, assignMemory: undefined },
    { showLog: undefined, preExecuteCommand: undefined, vmOptions: undefined, assignMemory: undefined },
  ],
  ['both commands are set', {}, { preExecuteCommand: 'a', prependCommand: 'b' }, { preExecuteCommand: 'a', prependCommand: 'b' }],
  ['facts without a value stay', { icon: 'a', playtime: 5 }, { icon: undefined, playtime: 0 }, { icon: 'a', playtime: 0 }],
  ['tags are replaced as a whole', { tags: ['a'] }, { tags: [] }, { tags: [] }],
])('%s', (_rule, before, edit, after) => {
  // Cloned because several rows share `old`: `instanceAdd` copies only the top level, and
  // `instanceEdit` writes into the nested runtime, which would change the following rows.
  const state = createState(structuredClone(before))
  state.instanceEdit({ ...edit, path: '/a' })
  // Compares only the properties that the row lists, so the template's other values don't matter.
  expect(state.all['/a']).toMatchObject(after)
})
