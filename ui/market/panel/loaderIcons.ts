/** Icons of mod loaders, by the names that the markets use, in lower case. */
export const LOADER_ICONS: Record<string, string | undefined> = {
  forge: 'tarq:forge',
  fabric: 'tarq:fabric',
  quilt: 'tarq:quilt',
  optifine: 'tarq:optifine',
  neoforge: 'tarq:neoForged',
  iris: 'tarq:iris',
  oculus: 'tarq:oculus',
}
