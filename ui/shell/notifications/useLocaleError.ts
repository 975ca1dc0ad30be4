import { useI18n } from 'vue-i18n'
import { describeError } from './describeError.ts'

/** Returns a function that describes errors in the current language. */
export function useLocaleError() {
  const texts = useI18n()
  return (error: unknown) => describeError(error, texts)
}
