import { expect, test } from 'vitest'
import { createTemplate, type Instance } from '#shared/instances/Instance'
import type { EditInstanceOptions } from '#shared/services/InstanceService'
import { getInstanceChanges, type InstanceChanges } from './instanceChanges.ts'

const runtime = { minecraft: '1.19.4', forge: '45.1', optifine: 'HD_U_I5' }

test.each<[string, Partial<Instance>, Omit<EditInstanceOptions, 'instancePath'>, InstanceChanges]>([
  ['what is as before is no change', { name: 'a', env: { A: '1' } }, { name: 'a', env: { A: '1' }, server: undefined }, {}],
  ['one variable less is one', { env: { A: '1', B: '2' } }, { env: { A: '1' } }, { env: { A: '1' } }],
  ['unknown fields are left out', {}, { path: '/b', colour: 'red' } as never, {}],
  ['a setting is taken back', { maxMemory: 5 }, { maxMemory: undefined }, { maxMemory: undefined }],
  ['memory is a whole number of megabytes', {}, { minMemory: 1024.5, maxMemory: -5 }, { minMemory: 1024, maxMemory: 0 }],
  ['a server is taken away', { server: { host: 'a' } }, { server: undefined }, { server: null }],
  [
    'another game ends the choice of an installed version',
    { runtime, version: 'x' },
    { runtime: { minecraft: '1.20' } },
    { runtime: { minecraft: '1.20' }, version: '' },
  ],
  ['but not a new choice', { runtime, version: 'x' }, { runtime: { forge: '' }, version: 'y' }, { runtime: { forge: '' }, version: 'y' }],
  [
    'a loader that is wanted for the other game, too, is given again',
    { runtime },
    { runtime: { minecraft: '1.20', optifine: 'HD_U_I5' } },
    { runtime: { minecraft: '1.20', optifine: 'HD_U_I5' } },
  ],
])('%s', (_rule, instance, options, changes) => {
  const record = { ...createTemplate(), path: '/a', ...instance }
  expect(getInstanceChanges(record, { ...options, instancePath: '/a' })).toStrictEqual(changes)
})

test('memory that is no number is refused', () => {
  const edit = () => getInstanceChanges(createTemplate(), { instancePath: '/a', maxMemory: '5' as never })
  expect(edit).toThrow('Invalid Argument: Expect maxMemory to be number or undefined! Got string.')
})
