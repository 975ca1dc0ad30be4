const FRAME = 16

/**
 * Collects items that arrive in quick succession, and passes them on together once per frame, so that the page renders only once.
 * Uses a timer, as hidden windows have no animation frames.
 */
export function joinPerFrame<Item>(handle: (items: Item[]) => void) {
  let items: Item[] = []
  return (item: Item) => {
    items.push(item)
    if (items.length > 1) return
    setTimeout(() => {
      const joined = items
      items = []
      handle(joined)
    }, FRAME)
  }
}
