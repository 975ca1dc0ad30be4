import type { Plugin } from 'vite'

/**
 * Creates a plugin that fails the build unless it finds everything that it changes. Otherwise, an update of a package could undo
 * the change unnoticed.
 * @param create receives a function that the plugin calls for each thing it has found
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
