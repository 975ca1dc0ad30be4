/*
 * Drives the state behind the creation of an instance from its defaults to the calls of the
 * services. `setUp` replaces the services with fakes that record their options, so the tests
 * compare what was typed or taken from a modpack with what is created and installed. Setting up
 * already starts a lookup of the newest release that nobody awaits; tests that depend on its
 * result call `settle` first.
 */
import { effectScope, ref, shallowRef } from 'vue'
import { expect, test, vi } from 'vitest'
import { EMPTY_GAME_PROFILE } from '#shared/accounts/UserProfile'
import type { Instance } from '#shared/instances/Instance'
import type { JavaRecord } from '#shared/java/JavaRecord'
import type { CreateInstanceOptions } from '#shared/services/InstanceService'
import type { InstallInstanceFilesOptions } from '#shared/services/InstanceInstallService'
import { serveToPage } from '#tests/support/serveToPage'
import { useCreateOption } from './useCreateOption.ts'

function setUp({ release = '1.21' } = {}) {
  const created: CreateInstanceOptions[] = []
  const installed: InstallInstanceFilesOptions[] = []
  const failures: Error[] = []
  serveToPage({
    InstanceService: {
      createInstance(options: CreateInstanceOptions) {
        // A queued failure is thrown before the options are recorded, so `created` lists
        // successful calls only, and each failure is used once.
        const failure = failures.pop()
        if (failure) throw failure
        created.push(options)
        return `/instances/${options.name}`
      },
    },
    InstanceInstallService: { installInstanceFiles: (options: InstallInstanceFilesOptions) => void installed.push(options) },
    VersionMetadataService: { getLatestMinecraftRelease: () => '1.19' },
  })
  const player = ref({ ...EMPTY_GAME_PROFILE, name: 'Alex' })
  // The existing "1.21" makes the default name for that release "1.21-1".
  const instances = shallowRef([{ name: '1.21' }] as Instance[])
  const findRelease = vi.fn(async () => release)
  const model = effectScope().run(() => useCreateOption(player, instances, { findRelease } as never, ref([{ path: '/java' } as JavaRecord])))!
  return { ...model, player, created, installed, failures }
}

const settle = () => new Promise((resolve) => setTimeout(resolve, 5))

test('has a good answer to everything, so that it can be created at once', async () => {
  const { data, create, created, reset, player, nameProblem } = setUp()
  // The version is still unknown, which leaves the default name empty as well.
  expect(nameProblem.value).toBe('instance.requireName')
  await settle()
  expect(nameProblem.value).toBeUndefined()
  const onCreated = vi.fn()
  expect(await create(onCreated)).toBe('/instances/1.21-1')
  expect(onCreated).toHaveBeenCalledWith('/instances/1.21-1')
  expect(created).toMatchObject([{ name: '1.21-1', author: 'Alex', runtime: { minecraft: '1.21' }, assignMemory: undefined }])
  // The author is copied from the profile on `reset`, so a renamed player shows up only after it.
  player.value = { ...player.value, name: 'Steve' }
  reset()
  await settle()
  expect(data).toMatchObject({ name: '', author: 'Steve', runtime: { minecraft: '1.21' } })
})

test('knows a release without the list of versions, and leaves the choice of a fast user alone', async () => {
  const slow = setUp({ release: '' })
  await settle()
  expect(slow.data.runtime.minecraft).toBe('1.19')
  const fast = setUp()
  // Set before the lookup ends. The release is assigned with `||=`, so it fills an empty version
  // only.
  fast.data.runtime.minecraft = '1.12.2'
  await settle()
  expect(fast.data.runtime.minecraft).toBe('1.12.2')
})

test('keeps everything that was typed, also when it has to be tried again', async () => {
  const { data, create, created, failures, error, loading, reset } = setUp()
  const typed = { name: 'Castle', maxMemory: 4096, vmOptions: ['-Xss2M'], mcOptions: ['--demo'] }
  Object.assign(data, typed)
  failures.push(new Error('The disk is full'))
  // A failed creation resolves to undefined instead of rejecting, and the typed data stays for the
  // second attempt.
  expect(await create()).toBeUndefined()
  expect([error.value, loading.value]).toMatchObject([{ message: 'The disk is full' }, false])
  await create()
  // Nobody set `assignMemory`; it follows from the maximum of 4096, since the amount would
  // otherwise be saved but not used.
  expect(created).toMatchObject([{ ...typed, assignMemory: true }])
  expect(error.value).toBeUndefined()
  Object.assign(data, { version: 'old', upstream: { type: 'peer', id: 'a' } })
  reset()
  expect(data).toMatchObject({ version: '', upstream: undefined })
})

test('takes a template with its files, but nothing that would run on this machine', async () => {
  const { data, update, create, created, installed, files, error, isUnreadable } = setUp()
  const file = { path: 'mods/a.jar', hashes: { sha1: 'a' } }
  const upstream = { type: 'modrinth-modpack', projectId: 'p', versionId: 'v' } as const
  const pack = { name: 'Pack', runtime: { minecraft: '1.20.1', forge: '47' }, vmOptions: ['-Xss2M'], java: '/java', upstream }
  const dangerous = { env: { LD_PRELOAD: 'x' }, preExecuteCommand: 'x', prependCommand: 'x' }
  // The environment, both commands and the `-javaagent` option must be dropped, while `-Xss2M`
  // stays. "/java" stays too, as it is among the known Javas.
  await update({ ...pack, ...dangerous, vmOptions: ['-Xss2M', '-javaagent:x'] }, Promise.resolve([file]))
  expect(data).toMatchObject({ ...pack, author: '' })

  await update({ ...pack, java: '/tmp/java' }, [])
  expect(data.java).toBe('')
  await update(Promise.resolve(pack), [file])
  // The properties of "Other" can be read, but its files cannot. The data is therefore put back to
  // "Pack", and `files` keeps the list from the update before.
  await update({ name: 'Other', runtime: { minecraft: '1.8' } }, Promise.reject(new Error('Broken')))
  expect([error.value, isUnreadable.value, files.value]).toEqual([new Error('Broken'), true, [file]])

  // The game is created as if the unreadable modpack had never been chosen.
  await create()
  expect(error.value).toBeUndefined()
  expect(created[0]).toMatchObject(pack)
  for (const name of Object.keys(dangerous)) expect(created[0]![name as 'env']).toBeUndefined()
  // The upstream of the modpack goes along with its files to the installation.
  expect(installed).toEqual([{ kind: 'new-game', path: '/instances/Pack', files: [file], upstream }])

  await update({ name: 'Shared', runtime: { minecraft: '1.21' } }, [file])
  await create()
  // The second modpack has no upstream, and that of "Pack" must not remain: filling in a config
  // resets the properties it lacks to the template's values.
  expect(installed[1]).toEqual({ kind: 'new-game', path: '/instances/Shared', files: [file] })
})
