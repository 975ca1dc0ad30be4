import { expect, test, vi } from 'vitest'
import { ref } from 'vue'
import { createTemplate } from '#shared/instances/Instance'
import { MarketType } from '#shared/market/MarketType'
import { useCurseforgeInstaller, useModrinthInstaller } from './installers.ts'
import { useModLoaderWizard } from './useModLoaderWizard.ts'

const versions = vi.hoisted(() => ({ answers: {} as Record<string, unknown>, editInstance: vi.fn() }))
const vanilla = { ...createTemplate().runtime, minecraft: '1.20.1' }
const instance = { path: ref('/a'), runtime: ref(vanilla) }
vi.mock('../../shell/injection.ts', () => ({ injection: () => instance }))
vi.mock('../../shell/services/useService.ts', () => ({ useService: () => ({ editInstance: versions.editInstance }) }))
vi.mock('../../shell/cache/fetchCache.ts', async (load) => ({
  ...(await load<object>()),
  getCached: async ({ key }: { key: string | (() => string) }) => versions.answers[typeof key === 'function' ? key() : key],
}))

const file = (name: string, projectId: string) => ({ path: `/a/mods/${name}`, enabled: true, version: '', mtime: 0, modrinth: { projectId, versionId: '' } })

function createTarget(runtime = { ...vanilla, fabricLoader: '0.15' }) {
  return {
    instancePath: ref('/a'),
    runtime: ref(runtime),
    installed: ref([file('lamp.jar', 'lamp'), file('torch-1.jar', 'torch'), file('api.jar', 'api')]),
    installFromMarket: vi.fn(async (_request: object) => ['/a/mods/lamp.jar']),
    uninstall: vi.fn(async () => {}),
    installRuntime: vi.fn(async () => true),
  }
}

test('a project comes with what it needs and does not have, and takes the place of its old files alone', async () => {
  const target = createTarget()
  const need = (id: string, type = 'required') => ({ type, project: { id, icon_url: null }, recommendedVersion: { id: `${id}-1` } })
  const dependencies = [need('api'), need('core'), need('extra', 'optional')] as never
  const oldFiles = target.installed.value.slice(0, 2)
  const installing = useModrinthInstaller(target).installWithDependencies({ id: 'lamp-2', loaders: ['fabric'], icon: 'icon', oldFiles, dependencies })
  // The user looks at another game.
  target.instancePath.value = '/b'
  expect(await installing).toBe(true)
  const version = [{ versionId: 'core-1', icon: undefined }, { versionId: 'lamp-2', icon: 'icon' }]
  expect(target.installFromMarket).toHaveBeenCalledWith({ market: MarketType.Modrinth, version, instancePath: '/a' })
  expect(target.uninstall.mock.calls).toEqual([[[oldFiles[1]], '/a', '/a/mods/lamp.jar']])
  expect(target.installRuntime).not.toHaveBeenCalled()
})

test('without the mod loader that it needs, nothing is installed', async () => {
  const target = createTarget(vanilla)
  target.installRuntime.mockResolvedValue(false)
  const installation = { id: 1, loaders: ['forge'], oldFiles: [], dependencies: [] }
  expect(await useCurseforgeInstaller(target).installWithDependencies(installation)).toBe(false)
  expect(target.installFromMarket).not.toHaveBeenCalled()
})

test('the user chooses among the loaders that run a mod until one fits', async () => {
  versions.answers = { '/fabric-game-versions': ['1.19'], '/forge-versions/1.20.1': [{ version: '47.2', type: 'latest' }, { version: '47.1', type: 'recommended' }] }
  const { wizardModel, wizardModItems, wizardError, onInstallModRuntime } = useModLoaderWizard()
  const answer = onInstallModRuntime('/a', vanilla, ['fabric', 'liteloader', 'forge'])
  const [fabric, forge] = wizardModItems.value
  await fabric!.onSelect()
  expect([wizardModel.value, wizardError.value]).toEqual([true, { loader: 'Fabric', minecraft: '1.20.1' }])
  await forge!.onSelect()
  expect([wizardModel.value, await answer]).toEqual([false, true])
  expect(versions.editInstance).toHaveBeenCalledWith({ instancePath: '/a', runtime: { ...vanilla, forge: '47.1' }, version: '' })

  const refused = onInstallModRuntime('/a', vanilla, ['client'])
  expect(wizardModItems.value.map(({ title }) => title)).toEqual(['Forge', 'Fabric', 'Quilt', 'NeoForge'])
  wizardModel.value = false
  expect(await refused).toBe(false)
  expect(await onInstallModRuntime('/a', vanilla, ['liteloader'])).toBe(true)
})
