import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { createInstanceApp, writeFiles } from '#tests/support/createInstanceApp'
import { InstanceModsGroupService } from './InstanceModsGroupService.ts'
import { mergeGroupRules, type GroupRules } from './mergeGroupRules.ts'

async function start(files: Record<string, string> = {}) {
  const testApp = await createInstanceApp(files)
  return { ...testApp, service: await testApp.app.registry.getOrCreate(InstanceModsGroupService) }
}

test('pages see the groups of an instance, whoever changes them', async () => {
  const { path, service } = await start({ 'mod-groups.json': '{ "A": { "color": "", "files": ["a.jar"] } }' })
  const file = join(path, 'mod-groups.json')
  const state = await service.getGroupState(path)
  await vi.waitFor(() => expect(Object.keys(state.groups)).toEqual(['A']))

  const groups = JSON.parse('{ "__proto__": { "color": "red", "files": [] }, "B": { "color": "", "files": ["b.jar"] } }')
  const saved = service.updateModsGroups(path, groups)
  expect(state.groups).toEqual(groups)
  await saved
  expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual(groups)

  writeFileSync(file, '{ "C": ')
  writeFileSync(file, '{ "C": {}, "D": null, "E": { "files": [5] } }')
  await vi.waitFor(() => expect(state.groups).toEqual({ C: { color: '', files: [] } }))
  rmSync(file)
  await vi.waitFor(() => expect(state.groups).toEqual({}))

  mkdirSync(file)
  await expect(service.updateModsGroups(path, groups)).rejects.toMatchObject({ name: 'UpdateModsGroupsError' })
  expect(state.groups).toEqual(groups)
  await expect(service.getGroupState('')).rejects.toMatchObject({ name: 'GetGroupStateError' })
})

test('groups that cannot be read are kept beside the new ones', async () => {
  const { path, service } = await start({ 'mod-groups.json': '{ "A": { "files": ["a.jar"] }, }' })
  expect((await service.getGroupState(path)).groups).toEqual({})
  for (const name of ['B', 'C']) await service.updateModsGroups(path, { [name]: { color: '', files: [] } })
  const copies = readdirSync(path).filter((name) => name.startsWith('mod-groups.json.'))
  expect(copies.map((name) => readFileSync(join(path, name), 'utf8'))).toEqual(['{ "A": { "files": ["a.jar"] }, }'])
})

test.each<[added: GroupRules, stored: GroupRules, result: GroupRules]>([
  [{ A: ['x', 'y'] }, { A: ['z'], B: ['x', 'w'] }, { A: ['x', 'y', 'z'], B: ['w'] }],
  [
    { A: ['x', 'x'], B: ['x'] },
    { C: ['x'], D: ['q'] },
    { A: ['x'], B: ['x'], C: [], D: ['q'] },
  ],
  [{}, { A: ['x'], B: ['x', 'y'] }, { A: ['x'], B: ['y'] }],
])('the rules %j, added to %j, give %j', (added, stored, result) => expect(mergeGroupRules(added, stored)).toEqual(result))

test('rules that cannot be read are not overwritten', async () => {
  const { root, service } = await start()
  expect(await service.getSharedGroupRules()).toEqual({})
  await Promise.all([service.updateSharedGroupRules({ A: ['x'] }), service.updateSharedGroupRules({ B: ['y'] })])
  expect(await service.getSharedGroupRules()).toEqual({ A: ['x'], B: ['y'] })

  writeFiles(root, { 'data/shared-mod-group-rules.json': '{ "A": ["x"' })
  expect(await service.getSharedGroupRules()).toEqual({})
  await expect(service.updateSharedGroupRules({ C: ['z'] })).rejects.toMatchObject({ name: 'UpdateSharedGroupRulesError' })
  expect(readFileSync(join(root, 'data/shared-mod-group-rules.json'), 'utf8')).toBe('{ "A": ["x"')
})
