/** What helps against the most frequent ends of a game: the name of a text of `launchFailed`, and how games tell it. */
const SIGNS = [
  // The game itself has used up what it may take; here, more helps, and below, less.
  ['memory', /OutOfMemoryError: (Java heap space|GC overhead)/],
  ['noMemory', /insufficient memory for the Java|Could not reserve enough space|Could not allocate metaspace|OutOfMemoryError: unable to create/],
  ['driver', /fatal error has been detected by the Java|driver does not appear to support OpenGL|Pixel format not accelerated/],
] as const

/** What Forge and NeoForge write of each mod that could not be loaded, in one line or several. */
const LOADING_FAILURE = /^[ \t]*Failure message: ([^]{1,2000}?)\n\s*Mod version:/gim
/** How loaders name the mod that has failed as the game began. Of harmless conflicts between mods, they write much the same. */
const FAILED_MOD = [
  /due to errors, provided by '([^'\n]+)'/g,
  /(?:\[|-> )[\w.-]{1,100}\.json:[\w.$]{1,100} from mod ([\w-]+)/g,
  /from mod ([\w-]+) failed injection check/g,
]
/** Colours in the texts of the game. */
const COLOR = /§./g

interface Advice {
  key: (typeof SIGNS)[number][0] | 'mods'
  /** What is known of the mods, a line for each. */
  mods: string
}

/** Finds in a crash report what a player can do who does not read such reports. */
export function findAdvice(report: string): Advice | undefined {
  const sign = SIGNS.find(([, pattern]) => pattern.test(report))
  if (sign) return { key: sign[0], mods: '' }
  const failures = [...report.matchAll(LOADING_FAILURE)].map(([, message]) =>
    message!
      .replace(COLOR, '')
      .trim()
      .replace(/\s*\n\s*/g, '\n'),
  )
  const mods = failures.length ? failures : FAILED_MOD.flatMap((pattern) => [...report.matchAll(pattern)].map(([, mod]) => mod!))
  return mods.length ? { key: 'mods', mods: [...new Set(mods)].join('\n') } : undefined
}
