import type { Plugin } from 'vite'

/**
 * A plugin that fails the build unless it has met each thing that it is there for. A package may rename a file or change
 * its code, and the pages would only be slower or look wrong, without a word.
 * @param create gets the function by which the plugin tells what it has met
 */
export function mustFind<const Thing extends string>(
  name: string,
  things: Thing[],
  create: (found: (thing: Thing) => void) => Omit<Plugin, 'name' | 'writeBundle'>,
): Plugin {
  const missing = new Set(things)
  return {
    name,
    ...create((thing) => void missing.delete(thing)),
    writeBundle() {
      if (missing.size) this.error(`"${name}" of ui/build has found no ${[...missing].join(' and no ')}. Fit it to what has changed.`)
    },
  }
}
