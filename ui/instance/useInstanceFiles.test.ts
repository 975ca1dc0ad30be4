import { effectScope, ref } from 'vue'
import { expect, test, vi } from 'vitest'
import type { InstanceInstallProblem } from '#shared/services/InstanceInstallService'
import { createPromiseSignal } from '#shared/util/promiseSignal'
import { serveToPage } from '#tests/support/serveToPage'
import { useInstanceFiles } from './useInstanceFiles.ts'

serveToPage({})
const file = { path: 'mods/a.jar', hashes: {} }
const mismatch = (expect: string): InstanceInstallProblem => ({ name: 'ChecksumNotMatchError', file, expect, actual: 'x' })

test('counts how often the same digests are wrong, for each instance', async () => {
  const path = ref('/one')
  const outcomes = [[mismatch('a')], [mismatch('a')], [{ name: 'UnpackZipFileNotFoundError', file: 'b.zip' }], [mismatch('c')], undefined]
  const resumeInstanceInstall = vi.fn(async () => outcomes.shift() as InstanceInstallProblem[])
  const service = { resumeInstanceInstall, watchInstanceInstall: async () => undefined as never, giveUpInstall: async () => {} }
  const files = effectScope().run(() => useInstanceFiles(path, service))!
  const resume = async () => {
    await files.resumeInstall('/one')
    return [files.shouldHintUserSkipChecksum.value, files.blockingFiles.value.length, files.unzipFileNotFound.value]
  }
  expect(await resume()).toEqual([1, 1, undefined])
  expect(await resume()).toEqual([2, 1, undefined])
  expect(await resume()).toEqual([0, 0, 'b.zip'])
  expect(await resume()).toEqual([1, 1, undefined])
  path.value = '/two'
  expect(files.shouldHintUserSkipChecksum.value).toBe(0)
  path.value = '/one'
  expect(await resume()).toEqual([0, 0, undefined])
})

test('goes on with an instance once at a time', async () => {
  const end = createPromiseSignal<undefined>()
  const resumeInstanceInstall = vi.fn(() => end.promise)
  const service = { resumeInstanceInstall, watchInstanceInstall: async () => undefined as never, giveUpInstall: async () => {} }
  const files = effectScope().run(() => useInstanceFiles(ref('/one'), service))!
  const resume = files.resumeInstall('/one')
  await files.resumeInstall('/one')
  expect(files.isResumingInstall('/one')).toBe(true)
  end.reject(new Error('no network'))
  await expect(resume).rejects.toThrow('no network')
  expect(files.isResumingInstall('/one')).toBe(false)
  expect(resumeInstanceInstall).toHaveBeenCalledTimes(1)
})
