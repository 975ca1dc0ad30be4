/** Returns the index of the next track of music. In shuffle mode, it is any other track. */
export function chooseNextTrack(current: number, count: number, isShuffled: boolean): number {
  if (count < 2) return current
  if (!isShuffled) return (current + 1) % count
  const other = Math.floor(Math.random() * (count - 1))
  return other < current ? other : other + 1
}

export const choosePreviousTrack = (current: number, count: number) => (current - 1 + count) % count

/** Returns the new index of the current track after the list of music has changed. If the track was removed, the one after it follows. */
export function findTrackAfterChange(current: number, before: string[], now: string[]): number {
  const place = now.indexOf(before[current]!)
  if (place !== -1) return place
  return current < now.length ? current : 0
}
