import type { InstanceFile } from '#shared/instances/InstanceFile'

/** The id of the friend who shares these files. Undefined if any of them has no friend as a source. */
export function getFriendOf(files: InstanceFile[]): string | undefined {
  const sources = files.map(({ downloads }) => downloads?.find((url) => url.startsWith('peer://')))
  return sources.every((source) => source) ? sources[0]?.split('/')[2] : undefined
}
