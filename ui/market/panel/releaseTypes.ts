/** Returns the colour for a version's type, such as "beta". Modrinth names the types, and CurseForge numbers them. */
export function getReleaseTypeColor(type: string | number): string | undefined {
  if (type === 1 || type === 'release') return 'green'
  if (type === 2 || type === 'beta') return 'orange'
  if (type === 3 || type === 'alpha') return 'red'
  return undefined
}
