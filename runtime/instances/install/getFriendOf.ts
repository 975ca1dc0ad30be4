import type { InstanceFile } from '#shared/instances/InstanceFile'

/** The launcher of the friend who has shared these files, whether they make a new game or join one; nothing for other lists. */
export function getFriendOf(files: InstanceFile[]): string | undefined {
  const sources = files.map(({ downloads }) => downloads?.find((url) => url.startsWith('peer://')))
  return sources.every((source) => source) ? sources[0]?.split('/')[2] : undefined
}
