/*
 * Checks how a Java runtime is chosen for a game version, and how a path set by the user is
 * graded. The automatic choice comes first and carries the preference by which the user's path is
 * graded afterwards, so the last test feeds the result of one function into the other. Runtimes
 * are plain records, so no Java has to be installed.
 */
import { expect, test } from 'vitest'
import type { JavaRecord } from './JavaRecord.ts'
import { getAutoOrManuallJava, getAutoSelectedJava } from './javaChoice.ts'

/**
 * Leaves out `arch`, so that a version which asks for an architecture would still accept these
 * runtimes.
 */
const java = (majorVersion: number, path = `/java${majorVersion}`, valid = true): JavaRecord => ({
  path,
  version: String(majorVersion),
  majorVersion,
  valid,
})
const gamma = { javaVersion: { component: 'java-runtime-gamma', majorVersion: 17 } }

// A runtime that is merely okay is not chosen: Java 10 is below 11, which 1.12.2 may work with,
// but the result stays undefined so that the right one can be installed.
test.each([
  ['1.12.2', undefined, [17, 8], 8, '=8', 'jre-legacy'],
  ['1.12.2', undefined, [10], undefined, '=8', 'jre-legacy'],
  ['1.16.5', undefined, [17, 11], 11, '>=8,<=16', 'jre-legacy'],
  ['1.16.5', undefined, [17], undefined, '>=8,<=16', 'jre-legacy'],
  ['1.20.4', gamma, [21, 17], 17, '=17', 'java-runtime-gamma'],
  ['24w14a', undefined, [8, 21], 21, '>=16', 'java-runtime-alpha'],
  ['26.1', undefined, [8, 25], 25, '>=16', 'java-runtime-alpha'],
])('%s chooses by its own wishes', (minecraft, version, known, chosen, requirement, component) => {
  const auto = getAutoSelectedJava(
    known.map((major) => java(major)),
    minecraft,
    undefined,
    version,
  )
  expect(auto).toMatchObject({ noVersion: !version, preference: { requirement }, javaVersion: { component } })
  expect(auto.java?.majorVersion).toBe(chosen)
  expect(auto.noJava).toBeUndefined()
})

test('broken runtimes are passed over, OpenJ9 and then 32 bits are the last choice', () => {
  const choose = (...javas: JavaRecord[]) => getAutoSelectedJava(javas, '1.12.2', '', undefined).java?.path
  expect(choose(java(8, '/broken', false), java(8, '/openj9'), java(8, '/hotspot'))).toBe('/hotspot')
  // The drawbacks are 2 for x86 and 1 for OpenJ9, and the lowest sum wins.
  expect(choose({ ...java(8, '/small'), arch: 'x86' }, java(8, '/openj9'))).toBe('/openj9')
  expect(choose(java(8, '/broken', false))).toBeUndefined()
})

test('a version gets a Java for the processor of its native libraries', () => {
  const javas = ['arm64', 'x64'].map((arch) => ({ ...java(8, `/${arch}`), arch }))
  const choose = (known: JavaRecord[], arch: string) =>
    getAutoSelectedJava(known, '1.12.2', '', { javaVersion: { component: 'jre-legacy', majorVersion: 8, arch } }).java?.path
  // The last case knows just the arm64 runtime, which does not fit x64 despite its matching major
  // version.
  expect([choose(javas, 'x64'), choose(javas, 'arm64'), choose(javas.slice(0, 1), 'x64')]).toEqual(['/x64', '/arm64', undefined])
})

test('a path that the user set is graded', async () => {
  const auto = getAutoSelectedJava([java(8)], '1.12.2', '', undefined)
  const grade = async (majorVersion: number) => (await getAutoOrManuallJava(auto, async (path) => java(majorVersion, path), '/own')).quality
  // For 1.12.2, Java 8 matches, 10 is still below 11, and 17 is neither.
  expect([await grade(8), await grade(10), await grade(17)]).toEqual([0, 1, 2])

  const resolveNothing = async () => undefined
  expect(await getAutoOrManuallJava(auto, resolveNothing, '/gone')).toEqual({
    auto,
    java: { valid: false, path: '/gone', version: '', majorVersion: -1 },
  })
  // Without a path, the function returns before it resolves anything, so there is no `java` key.
  expect(await getAutoOrManuallJava(auto, resolveNothing)).toEqual({ auto })
  const none = getAutoSelectedJava([], '1.12.2', '', undefined)
  expect(none.noJava).toBe(true)
  expect(await getAutoOrManuallJava(none, async (path) => java(8, path), '/own')).toMatchObject({ java: { path: '/own', valid: true }, quality: 0 })
})
