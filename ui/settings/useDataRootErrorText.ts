/*
 * Translates a problem with the data folder into a message for the user, or into an empty text if
 * there is none.
 */
import { useI18n } from 'vue-i18n'
import type { DirectoryProblem } from '#shared/setup/gameDataFolder'

/**
 * The Record type makes a new kind of problem a type error until it has a message.
 */
const MESSAGES: Record<DirectoryProblem, string> = {
  invalidchar: 'setup.error.invalidChar',
  bad: 'setup.error.badDataRoot',
  nondictionary: 'setup.error.nonDictionary',
  noperm: 'setup.error.noPermission',
  exists: 'setup.error.exists',
  readonly: 'setup.error.readOnly',
  missing: 'setup.error.missing',
}

export function useDataRootErrorText() {
  const { t } = useI18n()
  return (problem?: DirectoryProblem) => (problem ? t(MESSAGES[problem]) : '')
}
