/** Single-colour pictures. As icons they take the colour of the surrounding text. */
export const SIGNS = [
  'timePlayer',
  'lastPlayed',
  'created',
  'updated',
  'star',
  'download',
  'flashOff',
  'info',
  'recycling',
  'merge',
  'update',
  'refresh',
  'about',
  'sortByAlpha',
  'sortUp',
  'sortDown',
  'sortDateUp',
  'sortDateDown',
] as const

type Picture =
  | (typeof SIGNS)[number]
  // Pictures of the game, its loaders, and programs around it
  | 'minecraft'
  | 'forge'
  | 'neoForged'
  | 'fabric'
  | 'quilt'
  | 'optifine'
  | 'labyMod'
  | 'iris'
  | 'oculus'
  | 'mmc'
  // Pictures of objects
  | 'craftingTable'
  | 'unknownServer'
  | 'user'
  | 'store'
  | 'sidebarTop'
  | 'jar'
  | 'zip'
  | 'package'

const files = import.meta.glob<string>('../assets/img/*.svg', { eager: true, query: '?url', import: 'default' })

/** URLs of all pictures by name. Each picture is visible in the dark and in the light theme. */
export const BuiltinImages = Object.fromEntries(Object.entries(files).map(([path, address]) => [path.replace(/^.*\/|\.svg$/g, ''), address])) as Record<
  Picture,
  string
>
