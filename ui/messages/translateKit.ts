import type { en } from 'vuetify/locale'
import { uiKit } from '../kit/uiKit.ts'
import { pageMessages } from './pageMessages.ts'

/** Placeholders of Vuetify's texts, by those of the launcher's translations. Vuetify replaces them by the values. */
const ARGUMENTS = { field: '{0}', number: '{0}', count: '{1}' }

/** Translates the labels of those Vuetify controls that the pages use, such as the button to clear a field, for screen readers. */
export function translateKit(kitLanguage: string) {
  const { t } = pageMessages.global
  const { input, carousel, pagination } = uiKit.locale.messages.value[kitLanguage] as typeof en
  input.clear = t('kit.clear', ARGUMENTS)
  carousel.prev = t('kit.previousPicture')
  carousel.next = t('kit.nextPicture')
  carousel.ariaLabel.delimiter = t('kit.picture', ARGUMENTS)
  pagination.ariaLabel.root = t('kit.pages')
  pagination.ariaLabel.previous = t('kit.previousPage')
  pagination.ariaLabel.next = t('kit.nextPage')
  pagination.ariaLabel.page = t('kit.page', ARGUMENTS)
  pagination.ariaLabel.currentPage = t('kit.currentPage', ARGUMENTS)
}
