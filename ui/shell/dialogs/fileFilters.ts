/*
 * Builds a reactive filter for one file extension, whose translated name reads as a plain string
 * and follows the language.
 */
import { computed, reactive } from 'vue'
import { useI18n } from 'vue-i18n'

export const useZipFilter = () => useFileFilter('zip')
export const useMrpackFilter = () => useFileFilter('mrpack')

function useFileFilter(extension: 'zip' | 'mrpack') {
  const { t } = useI18n()
  return reactive({ extensions: [extension], name: computed(() => t(`extensions.${extension}`)) })
}
