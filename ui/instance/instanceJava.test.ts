import { effectScope, nextTick, ref, shallowRef } from 'vue'
import { expect, test, vi } from 'vitest'
import { createTemplate, type Instance } from '#shared/instances/Instance'
import type { JavaRecord } from '#shared/java/JavaRecord'
import { JavaPathState } from '#shared/services/JavaService'
import type { ResolvedVersion } from '#shared/versions/ResolvedVersion'
import { serveToPage } from '#tests/support/serveToPage'
import { useInstanceJava } from './useInstanceJava.ts'
import { useInstanceJavaDiagnose } from './useInstanceJavaDiagnose.ts'
import type { InstanceResolvedVersion } from './useInstanceVersion.ts'

const createJava = (majorVersion: number): JavaRecord => ({ path: `/java${majorVersion}`, version: `${majorVersion}`, majorVersion, valid: true })
const settle = () => new Promise((resolve) => setTimeout(resolve, 5))

/** Creates an instance whose game needs Java 17. */
async function setUp({ java, known }: { java?: string; known: JavaRecord[] }) {
  const javas = ref(known)
  const instance = shallowRef<Instance>({ ...createTemplate(), path: '/one', java, runtime: { minecraft: '1.20.1' } })
  const resolveJava = vi.fn((path: string) => {
    const record = known.find((each) => each.path === path)
    // Like the real service, update the list of runtimes whenever one is checked.
    javas.value = [...javas.value.map((each) => ({ ...each }))]
    return record
  })
  const installJava = vi.fn(({ majorVersion }) => createJava(majorVersion))
  const editInstance = vi.fn((change: object) => void (instance.value = { ...instance.value, ...change }))
  const validateJavaPath = vi.fn(() => JavaPathState.Valid)
  serveToPage({ JavaService: { resolveJava, installJava, validateJavaPath }, InstanceService: { editInstance } })
  const version = shallowRef({ instance: '/one', id: '1.20.1', javaVersion: { component: 'gamma', majorVersion: 17 } } as InstanceResolvedVersion)
  const models = effectScope().run(() => {
    const model = useInstanceJava(instance, version, { all: javas, isValidating: ref(false) } as never)
    return { ...model, ...useInstanceJavaDiagnose(model.status) }
  })!
  await settle()
  return { ...models, instance, version, resolveJava, installJava, editInstance, validateJavaPath }
}

test.each<[string, Parameters<typeof setUp>[0], string | undefined, string | undefined]>([
  ['chosen and good', { java: '/java17', known: [createJava(8), createJava(17)] }, undefined, '/java17'],
  ['chosen and too old', { java: '/java8', known: [createJava(8), createJava(17)] }, 'incompatible', '/java8'],
  ['chosen and gone', { java: '/gone', known: [createJava(17)] }, 'invalid', '/gone'],
  ['found', { known: [createJava(8), createJava(17)] }, undefined, '/java17'],
  ['not there', { known: [createJava(8)] }, undefined, undefined],
])('a Java that is %s', async (_, options, issue, path) => {
  const { status, java, issue: found, resolveJava } = await setUp(options)
  expect([found.value, java.value?.path]).toEqual([issue, path])
  expect(status.value).toMatchObject({ instance: '/one', preference: { requirement: '=17' } })
  expect(resolveJava).toHaveBeenCalledTimes(options.java ? 1 : 0)
})

test('warns no more about a Java that the user accepted, but about the next one, and for the next version of the game', async () => {
  const { issue, bypass, instance, version } = await setUp({ java: '/java8', known: [createJava(8), createJava(11)] })
  const change = async (work: () => void) => {
    bypass()
    expect(issue.value).toBeUndefined()
    work()
    await nextTick()
    await settle()
    expect(issue.value).toBe('incompatible')
  }
  await change(() => (instance.value = { ...instance.value, java: '/java11' }))
  await change(() => (version.value = { instance: '/one', id: '1.21', javaVersion: { component: 'delta', majorVersion: 21 } } as InstanceResolvedVersion))
})

test('changes to a Java that fits, and installs it when there is none', async () => {
  const withJava = await setUp({ java: '/gone', known: [createJava(17)] })
  expect(await withJava.switchToFittingJava()).toBe('/java17')
  expect(withJava.installJava).not.toHaveBeenCalled()
  await settle()
  expect(withJava.issue.value).toBeUndefined()

  const without = await setUp({ java: '/gone', known: [createJava(8)] })
  expect(await without.switchToFittingJava()).toBe('/java17')
  expect(without.installJava).toHaveBeenCalledWith({ component: 'gamma', majorVersion: 17 })
  expect(without.editInstance).toHaveBeenCalledWith({ instancePath: '/one', java: '/java17' })
})

test('provides the Java for a version, unless the user chose one', async () => {
  const older = { id: '1.12.2', javaVersion: { component: 'legacy', majorVersion: 8 } } as ResolvedVersion
  const { provideJava, installJava, validateJavaPath, instance } = await setUp({ known: [createJava(8), createJava(17)] })
  expect(await provideJava(older)).toBe('/java8')
  expect(installJava).not.toHaveBeenCalled()
  // The folder of Java 8 has just been deleted.
  validateJavaPath.mockReturnValue(JavaPathState.Missing)
  await provideJava(older)
  expect(installJava).toHaveBeenCalledWith(older.javaVersion)
  instance.value = { ...instance.value, java: '/chosen' }
  expect(await provideJava(older)).toBe('/chosen')
})
