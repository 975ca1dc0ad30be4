/*
 * Runs the real installers and the mod loader wizard against prepared answers, and checks what
 * they ask the instance to do. Cached requests are looked up by key in `versions.answers`, which a
 * test fills before it installs something that needs them. `createTarget` supplies an instance
 * whose methods are spies, so the expectations read the request, the replaced files and the
 * enabled ones from their calls. The wizard test instead looks at the shared `editInstance` spy.
 */
import { expect, test, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { createTemplate, type RuntimeVersions } from '#shared/instances/Instance'
import type { CurseforgeFile } from '#shared/market/curseforge'
import { MarketType } from '#shared/market/MarketType'
import { getModFit } from '../GameFit.ts'
import { useCurseforgeInstaller, useModrinthInstaller } from './installers.ts'
import { useModLoaderWizard } from './useModLoaderWizard.ts'

const versions = vi.hoisted(() => ({ answers: {} as Record<string, unknown>, editInstance: vi.fn() }))
const vanilla = { ...createTemplate().runtime, minecraft: '1.20.1' }
/**
 * The mocked `injection` returns this one object for every key, so it also reaches the installers
 * as their cache configuration, which the mocked `getCached` ignores.
 */
const instance = { path: ref('/a'), runtime: ref(vanilla) }
vi.mock('../../shell/models/injection.ts', () => ({ injection: () => instance }))
vi.mock('../../shell/services/useService.ts', () => ({ useService: () => ({ editInstance: versions.editInstance }) }))
vi.mock('../../shell/cache/fetchCache.ts', async (load) => ({
  ...(await load<object>()),
  // The key is all that selects an answer. A key without one gives undefined instead of a request,
  // so a wrong game version or loader in a key shows up as a missing file.
  getCached: async ({ key }: { key: string | (() => string) }) => versions.answers[typeof key === 'function' ? key() : key],
}))

const file = (name: string, projectId: string, enabled = true) => ({
  path: `/a/mods/${name}`,
  enabled,
  version: '',
  mtime: 0,
  modrinth: { projectId, versionId: '' },
})

/**
 * Two installed files belong to "lamp", and "off" is installed but disabled. The new file gets the
 * path of `lamp.jar`, so that one counts as overwritten. Without `disable`, `identify` and
 * `tellLacking`, the installer skips these steps.
 */
function createTarget(runtime: RuntimeVersions = { ...vanilla, fabricLoader: '0.15' }) {
  return {
    kind: 'mod' as const,
    instancePath: ref('/a'),
    runtime: ref(runtime),
    fit: ref(getModFit(runtime)),
    installed: ref([file('lamp.jar', 'lamp'), file('lamp-1.jar', 'lamp'), file('torch.jar', 'torch'), file('api.jar', 'api'), file('off.jar', 'off', false)]),
    enable: vi.fn(async () => {}),
    installFromMarket: vi.fn(async (_request: object) => ['/a/mods/lamp.jar']),
    uninstall: vi.fn(async () => {}),
    installRuntime: vi.fn(async (): Promise<string[] | undefined> => []),
    // Installs at once and ignores the check of whether the new files are listed yet.
    takeTurn: <Result>(_: string, install: () => Promise<Result>) => install(),
  }
}

// Of the four dependencies, only "core" is downloaded: "api" is installed already, "off" only has
// to be enabled, and "extra" is optional.
test('a project comes with what it needs and does not have, and takes the place of its old files alone', async () => {
  const target = createTarget()
  const needs = Object.entries({ api: 'required', core: 'required', off: 'required', extra: 'optional' })
  const dependencies = needs.map(([project_id, dependency_type]) => ({ project_id, dependency_type }))
  const lamp = { id: 'lamp-2', project_id: 'lamp', game_versions: ['1.20.1'], loaders: ['fabric', 'forge'], dependencies } as never
  versions.answers = {}
  for (const [id] of needs) {
    versions.answers[`/modrinth/${id}`] = { id, icon_url: null }
    // There are answers for Fabric alone, although the mod also runs on Forge, because the
    // instance has Fabric.
    versions.answers[`/modrinth/versions/${id}?gameVersion=1.20.1&loaders=fabric`] = [{ id: `${id}-1`, project_id: id, dependencies: [] }]
  }
  // The first file is skipped, as the new version overwrites it.
  const [, older, torch] = target.installed.value
  // The call notes the path and the installed files before its first await, thus before the path
  // changes below. The later steps must still concern '/a'.
  const installing = useModrinthInstaller(target).installWithDependencies({ version: lamp, project: { icon_url: 'icon' } as never }, { oldFiles: [torch!] })
  // The user selects another instance during the installation.
  target.instancePath.value = '/b'
  expect(await installing).toBe(true)
  // The files given as `oldFiles` come first, then those found to be of the same project.
  const replaced = ['torch.jar', 'lamp.jar', 'lamp-1.jar'].map((name) => `/a/mods/${name}`)
  const version = [
    { versionId: 'core-1', icon: undefined },
    { versionId: 'lamp-2', icon: 'icon' },
  ]
  // The dependency precedes the chosen version, because the installer takes the last resulting
  // path as the successor of the old files.
  expect(target.installFromMarket).toHaveBeenCalledWith({ market: MarketType.Modrinth, version, instancePath: '/a', replaced })
  expect(target.enable.mock.calls).toEqual([[[target.installed.value[4]], '/a']])
  // `lamp.jar` was in the request's `replaced` but must not be deleted here, as that would remove
  // the new version. The order is now that of the installed list, so `lamp-1.jar` precedes
  // `torch.jar`.
  expect(target.uninstall.mock.calls).toEqual([[[older, torch], '/a', '/a/mods/lamp.jar']])
  expect(target.installRuntime).not.toHaveBeenCalled()
})

test('a mod takes the place of the build that the other market has, and only switches off what the player has made', async () => {
  const target = { ...createTarget(), disable: vi.fn(async () => {}) }
  const named = (name: string, rest = {}) => ({ ...file(name, 'other'), modId: 'cloth-lamp', name: 'Cloth Lamp', ...rest })
  // Files without a project at a market count as the player's own, so they are disabled rather
  // than deleted.
  const own = [named('own.jar', { modrinth: undefined }), named('own-off.jar', { modrinth: undefined, enabled: false })]
  target.installed.value = [named('theirs.jar'), ...own]
  const version = { id: 2, modId: 1, gameVersions: ['1.20.1'], dependencies: [] } as unknown as CurseforgeFile
  // `theirs.jar` is not among the `oldFiles`; the installer has to find it by the project's names,
  // since its only project ID is from Modrinth.
  await useCurseforgeInstaller(target).installWithDependencies({ version, project: { name: 'Cloth Lamp', slug: 'cloth-lamp' } as never }, { oldFiles: own })
  expect(target.uninstall.mock.calls).toEqual([[[target.installed.value[0]], '/a', '/a/mods/lamp.jar']])
  // `own-off.jar` is left out, as it is disabled already.
  expect(target.disable.mock.calls).toEqual([[[own[0]], '/a', '/a/mods/lamp.jar']])
})

test('what a mod needs is for the mod loader that the user has chosen; without one, nothing is installed', async () => {
  const target = createTarget(vanilla)
  // The first attempt gets no loader and the second gets Forge, so the same installer shows both
  // outcomes.
  target.installRuntime.mockResolvedValueOnce(undefined).mockResolvedValueOnce(['forge'])
  const file = {
    id: 2,
    modId: 1,
    gameVersions: ['1.20.1', 'Fabric', 'Forge', 'Client', 'Java 17'],
    dependencies: [{ modId: 3, relationType: 3 }],
  } as CurseforgeFile
  // Only a search for Forge has an answer. A search with the mod's first loader, Fabric, would not
  // find the dependency.
  versions.answers = {
    '/curseforge/3': { id: 3 },
    '/curseforge/3/files?gameVersion=1.20.1&loaders=forge': [{ id: 4, modId: 3, gameVersions: [], dependencies: [] }],
  }
  const installer = useCurseforgeInstaller(target)
  expect(await installer.installWithDependencies({ version: file })).toBe(false)
  expect(target.installFromMarket).not.toHaveBeenCalled()
  expect(await installer.installWithDependencies({ version: file })).toBe(true)
  // Of the mixed `gameVersions`, only the names of mod loaders are passed on, in lower case.
  expect(target.installRuntime).toHaveBeenCalledWith('/a', vanilla, ['fabric', 'forge'])
  expect(target.installFromMarket).toHaveBeenCalledWith({
    market: MarketType.CurseForge,
    file: [{ fileId: 4 }, { fileId: 2 }],
    instancePath: '/a',
    replaced: [],
  })
})

test('a file that its author keeps from other programs leads to its page', async () => {
  const target = createTarget()
  versions.answers = {}
  // Without a `downloadUrl`, a file counts as withheld.
  const file = (id: number, downloadUrl?: string) =>
    ({ id, modId: 1, fileName: `${id}.jar`, gameVersions: [], dependencies: [], downloadUrl }) as unknown as CurseforgeFile
  const project = { links: { websiteUrl: 'https://www.curseforge.com/minecraft/mc-mods/lamp' } } as never
  const reason = { name: 'NetworkException', exception: { type: 'httpException', statusCode: 403, url: 'https://edge.forgecdn.net/1' } }
  // Makes the next installation fail with `error`. With `isAlone`, no dependencies are looked up,
  // so no answers are needed.
  const fail = (id: number, error: object, downloadUrl?: string) => {
    target.installFromMarket.mockRejectedValueOnce(error)
    return useCurseforgeInstaller(target).installWithDependencies({ version: file(id, downloadUrl), project }, { isAlone: true })
  }
  const page = 'https://www.curseforge.com/minecraft/mc-mods/lamp/files/2'
  // The path 'mods/2.jar' ends with '/2.jar', and the status is 403, so both conditions for the
  // explanation are met.
  await expect(fail(2, { files: ['mods/2.jar'], reason })).rejects.toMatchObject({ key: 'errors.WithheldFile', values: { file: '2.jar' }, page })
  // The status is 403 again, but the file has a URL, so the very same error must come back.
  await expect(fail(2, reason, 'https://edge.forgecdn.net/1')).rejects.toBe(reason)
  const silence = new Error('fetch failed')
  // The file is withheld, but nothing shows that a server refused it, so the error stays as it is.
  await expect(fail(2, silence)).rejects.toBe(silence)
})

test('the user chooses among the loaders that run a mod until one fits, or leaves the page', async () => {
  versions.answers = {
    '/fabric-game-versions': ['1.19'],
    '/forge-versions/1.20.1': [
      { version: '47.2', type: 'latest' },
      { version: '47.1', type: 'recommended' },
    ],
  }
  // The wizard runs in a scope of its own, so that stopping the scope later acts like leaving the
  // page.
  const scope = effectScope()
  const { wizardModel, wizardModItems, wizardError, onInstallModRuntime } = scope.run(useModLoaderWizard)!
  const answer = onInstallModRuntime('/a', vanilla, ['fabric', 'liteloader', 'forge'])
  // Installations of other mods that the user has clicked at the same time.
  const others = [['forge'], ['quilt']].map((loaders) => onInstallModRuntime('/a', vanilla, loaders).catch(({ key }) => key))
  // "liteloader" is not offered, as the launcher cannot install it. The other two requests leave
  // the choice as it is.
  const [fabric, forge] = wizardModItems.value
  await fabric!.onSelect()
  // Fabric has no version for 1.20.1, so the wizard stays open with an error and the user can
  // choose again.
  expect([wizardModel.value, wizardError.value]).toEqual([true, { loader: 'Fabric', minecraft: '1.20.1' }])
  await forge!.onSelect()
  // The single choice of Forge also settles the waiting requests: one gets Forge, while the one
  // that needs Quilt fails.
  expect([wizardModel.value, await answer, ...(await Promise.all(others))]).toEqual([false, ['forge'], ['forge'], 'mod.noFittingVersion'])
  // The recommended 47.1 is preferred to the later 47.2.
  expect(versions.editInstance).toHaveBeenCalledWith({ instancePath: '/a', runtime: { ...vanilla, forge: '47.1' }, version: '' })

  // For "client", all four loaders are offered, and closing the wizard resolves with undefined.
  // For "liteloader" alone, the answer is an empty list, which lets the installation go on without
  // a loader.
  const refused = onInstallModRuntime('/a', vanilla, ['client'])
  expect(wizardModItems.value.map(({ title }) => title)).toEqual(['Forge', 'Fabric', 'Quilt', 'NeoForge'])
  wizardModel.value = false
  expect(await refused).toBeUndefined()
  expect(await onInstallModRuntime('/a', vanilla, ['liteloader'])).toEqual([])

  const left = onInstallModRuntime('/a', vanilla, ['fabric'])
  scope.stop()
  expect(await left).toBeUndefined()
  // Once the scope has stopped, a new request is rejected at once, as nobody could answer it.
  await expect(onInstallModRuntime('/a', vanilla, ['fabric'])).rejects.toMatchObject({ key: 'mod.noModLoaderHint' })
})
