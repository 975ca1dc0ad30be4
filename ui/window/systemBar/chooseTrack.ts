/** The place of the track after the current one; shuffled, any other one. */
export function chooseNextTrack(current: number, count: number, isShuffled: boolean): number {
  if (count < 2) return current
  if (!isShuffled) return (current + 1) % count
  const other = Math.floor(Math.random() * (count - 1))
  return other < current ? other : other + 1
}

export const choosePreviousTrack = (current: number, count: number) => (current - 1 + count) % count

/** The place that the current track has after a change of the list. In place of one that is gone plays what followed it. */
export function findTrackAfterChange(current: number, before: string[], now: string[]): number {
  const place = now.indexOf(before[current]!)
  if (place !== -1) return place
  return current < now.length ? current : 0
}
