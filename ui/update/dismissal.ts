/** Version of the launcher that the user does not want to install now, and when they said so, in ms since 1970. */
interface Dismissal {
  lastDismissedVersion: string
  lastDismissedAt: number
}

const KEY = 'launcher.updatePrompt'

export function readDismissal(): Dismissal | undefined {
  try {
    const stored = JSON.parse(localStorage.getItem(KEY) ?? '')
    return typeof stored.lastDismissedVersion === 'string' && typeof stored.lastDismissedAt === 'number' ? stored : undefined
  } catch {
    return undefined
  }
}

export const writeDismissal = (dismissal: Dismissal) => localStorage.setItem(KEY, JSON.stringify(dismissal))
