const FRAME = 16

/**
 * Collects what arrives in quick succession and hands it on once per frame, in order, so that a burst costs one rendering.
 * A timer and not an animation frame, because hidden windows draw no frames and must not fall behind.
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
