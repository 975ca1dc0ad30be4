import type { ModFile } from '../../instance/mods/ModFile.ts'
import type { InstanceMods } from '../../instance/mods/useInstanceMods.ts'
import { ExplainedFailure } from '../../shell/notifications/ExplainedFailure.ts'

/**
 * Searches the markets for something about the instance's mods. If a market is slow to recognise the mods, the search runs at once
 * with the known ones, and again after the market's answer.
 * @param search returns its errors
 * @returns the errors, and the mods of the last search
 */
export async function searchIdentified({ mods, identify, awaitMarkets }: InstanceMods, search: (mods: ModFile[]) => Promise<unknown[]>) {
  const isIdentified = await identify()
  let searched = mods.value
  let failures = await search(searched)
  if (isIdentified) return { failures, searched }
  const silent = await awaitMarkets()
  if (searched !== mods.value) failures = await search((searched = mods.value))
  return { failures: failures.length ? failures : silent.map((server) => new ExplainedFailure('errors.ServerUnreachable', { server })), searched }
}
