/*
 * Edits one of two instances and compares the objects from before and after, to show that an edit
 * puts new objects in place of the old ones.
 */
import { expect, test } from 'vitest'
import { createTemplate } from '#shared/instances/Instance'
import { InstancesPageState } from './InstancesPageState.ts'

test('a change replaces the list and the record that changes, and nothing else', () => {
  const state = new InstancesPageState()
  for (const path of ['/a', '/b']) state.instanceAdd({ ...createTemplate(), path })
  const { instances } = state
  const [a, b] = instances

  state.instanceEdit({ path: '/a', name: 'new', runtime: { minecraft: '1.20' } })
  expect([a.name, a.runtime.minecraft, instances]).toEqual(['', '', [a, b]])
  expect(state.instances).toMatchObject([{ name: 'new', runtime: { minecraft: '1.20' } }, {}])
  expect([state.all['/a'], state.instances[1]]).toEqual([state.instances[0], b])
  // `toEqual` would accept a copy, so check the identity, too.
  expect(state.instances[1]).toBe(b)

  const unchanged = state.instances
  // No record has this path, so even the list stays the same object.
  state.instanceEdit({ path: '/c', name: 'unknown' })
  expect(state.instances).toBe(unchanged)
})
