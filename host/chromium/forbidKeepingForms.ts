import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'

/**
 * Keeps the browser from offering to save what users type into pages: it would encrypt passwords with a publicly known key. Only
 * the profile's preferences, which the browser reads when it starts, can turn this off.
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
    // The browser uses the same permissions.
    mkdirSync(dirname(file), { recursive: true, mode: 0o700 })
    writeFileSync(file, text, { mode: 0o600 })
  } catch (error) {
    // The launcher has to start even on a full disk, so that the user can free space with it.
    console.error(`The preferences of the browser cannot be written to ${file}.`, error)
  }
}

function readPreferences(file: string): { autofill?: object } {
  try {
    return JSON.parse(readFileSync(file, 'utf8')) ?? {}
  } catch {
    // The browser also starts with new preferences if they are missing or damaged.
    return {}
  }
}
