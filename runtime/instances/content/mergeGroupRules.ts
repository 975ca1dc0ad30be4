export type GroupRules = Record<string, string[]>

/** Adds rules to those that there are. A mod that they name leaves the groups that had it before. */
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
