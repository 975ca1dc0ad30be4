import { useI18n } from 'vue-i18n'
import { useMask } from '../models/useMask.ts'
import { describeError } from './describeError.ts'

/** Describes errors in the current language, and without what others who watch the screen must not read. */
export function useLocaleError() {
  const texts = useI18n()
  const { mask } = useMask()
  return (error: unknown) => mask(describeError(error, texts))
}
