/** The place of the track after the current one; shuffled, any other one. */
export function chooseNextTrack(current: number, count: number, isShuffled: boolean): number {
  if (count < 2) return current
  if (!isShuffled) return (current + 1) % count
  const other = Math.floor(Math.random() * (count - 1))
  return other < current ? other : other + 1
}

export const choosePreviousTrack = (current: number, count: number) => (current - 1 + count) % count
