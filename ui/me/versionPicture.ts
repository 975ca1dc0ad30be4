const FIRST = 6
const LAST = 20

/** A block of grass that bears the number of the game's version; nothing for the oldest and the newest ones. */
export function getVersionPicture(minecraft: string): string | undefined {
  const [name, minor] = /^1\.(\d+)/.exec(minecraft) ?? []
  if (!name || Number(minor) < FIRST || Number(minor) > LAST) return undefined
  return `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 48 48">
    <path fill="#7a5a3c" d="M0 0h48v48H0z"/>
    <path fill="#4f9d46" d="M0 0h48v13h-6v4h-6v-4h-9v6h-6v-6h-9v3H6v-3H0z"/>
    <text x="24" y="37" text-anchor="middle" font-family="sans-serif" font-size="16" font-weight="700" fill="#fff">${name}</text>
  </svg>`)}`
}
