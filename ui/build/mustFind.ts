import type { Plugin } from 'vite'

/**
 * Creates a plugin that fails the build if it has not found everything that it changes. Otherwise, after an update of a package,
 * pages would be slower or look wrong without any warning.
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
