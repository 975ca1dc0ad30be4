import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'

/**
 * Keeps the browser from offering to save what is typed into pages: it would store passwords under a key that everybody knows.
 * No flag does that, only the preferences of the profile, which the browser reads when it starts.
 */
export function forbidKeepingForms(profile: string) {
  const file = join(profile, 'Default', 'Preferences')
  const old = readPreferences(file)
  const text = JSON.stringify({
    ...old,
    credentials_enable_service: false,
    autofill: { ...old.autofill, profile_enabled: false, credit_card_enabled: false },
  })
  if (text === JSON.stringify(old)) return
  try {
    // As private as the browser makes them.
    mkdirSync(dirname(file), { recursive: true, mode: 0o700 })
    writeFileSync(file, text, { mode: 0o600 })
  } catch (error) {
    // On a full disk the launcher must still start, to make room.
    console.error(`The preferences of the browser cannot be written to ${file}.`, error)
  }
}

function readPreferences(file: string): { autofill?: object } {
  try {
    return JSON.parse(readFileSync(file, 'utf8')) ?? {}
  } catch {
    // The browser, too, begins anew when they are missing or damaged.
    return {}
  }
}
