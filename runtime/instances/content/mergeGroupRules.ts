export type GroupRules = Record<string, string[]>

/** Adds rules for groups of mods. A mod in a new rule leaves its former groups. */
export function mergeGroupRules(added: GroupRules, stored: GroupRules): GroupRules {
  const groups = new Map(Object.entries(added).map(([name, mods]) => [name, new Set(mods)]))
  const placed = new Set(Object.values(added).flat())
  for (const [name, mods] of Object.entries(stored)) {
    const group = groups.get(name) ?? new Set()
    groups.set(name, group)
    for (const mod of mods) {
      if (!placed.has(mod)) group.add(mod)
      placed.add(mod)
    }
  }
  return Object.fromEntries([...groups].map(([name, mods]) => [name, [...mods]]))
}
