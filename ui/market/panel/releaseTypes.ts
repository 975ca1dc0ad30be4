/** The name of the colour that says how ready a version is. Markets name its type, or number it. */
export function getReleaseTypeColor(type: string | number): string | undefined {
  if (type === 1 || type === 'release') return 'green'
  if (type === 2 || type === 'beta') return 'orange'
  if (type === 3 || type === 'alpha') return 'red'
  return undefined
}
