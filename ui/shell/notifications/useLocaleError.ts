import { useI18n } from 'vue-i18n'
import { describeError } from './describeError.ts'

export function useLocaleError() {
  const texts = useI18n()
  return (error: unknown) => describeError(error, texts)
}
