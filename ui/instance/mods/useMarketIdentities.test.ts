// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import type { RawResourceState } from '../content/RawResourceState.ts'

vi.useFakeTimers()
const refreshMetadata = vi.hoisted(() => vi.fn<() => Promise<string[]>>())
vi.mock('../../shell/services/useService.ts', () => ({ useService: () => ({ refreshMetadata }) }))
const { useMarketIdentities } = await import('./useMarketIdentities.ts')

test('a mod that no market knows counts as unknown only once both have answered', async () => {
  const files = [{ hash: 'a', metadata: {} }]
  const scope = effectScope()
  const { identify } = scope.run(() => useMarketIdentities(ref('/game'), ref({ files } as unknown as RawResourceState)))!
  const ask = async (answer: Promise<string[]>) => {
    refreshMetadata.mockReturnValueOnce(answer)
    const result = identify()
    await vi.advanceTimersByTimeAsync(6000)
    return result
  }
  expect(await ask(new Promise(() => {}))).toBe(false)
  expect(await ask(Promise.resolve(['CurseForge']))).toBe(false)
  expect(await ask(Promise.resolve([]))).toBe(true)
  // One market knows the new mod, and the other one does not answer.
  files.push({ hash: 'b', metadata: { modrinth: {} } })
  expect(await ask(new Promise(() => {}))).toBe(true)
  scope.stop()
})
