import type { ResourcePackMetadata } from './ResourceMetadata.ts'

/** The game versions that each format of resource packs suits, as version ranges. */
const packFormatVersionRanges: Readonly<Record<number, string | undefined>> = {
  1: '[1.6, 1.9)',
  2: '[1.9, 1.11)',
  3: '[1.11, 1.13)',
  4: '[1.13,1.14.4]',
  5: '[1.15, 1.16.1]',
  6: '[1.16.2, 1.16.5]',
  7: '[1.17,1.17.1]',
  8: '[1.18,1.18.2]',
  9: '[1.19,1.19.2]',
  11: '[1.19.3]',
  12: '[1.19.3]',
  13: '[1.19.4]',
  15: '[1.20.0,1.20.1]',
  18: '[1.20.2]',
}

/** The game versions that a resource pack suits, "[*]" for all. A pack that says nothing of itself has the format 3. */
export function getPackVersionRange(pack?: ResourcePackMetadata): string {
  const format = pack ? (pack.format ?? pack.pack_format) : 3
  return packFormatVersionRanges[format] ?? '[*]'
}
