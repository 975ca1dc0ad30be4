import type { en } from 'vuetify/locale'
import { uiKit } from '../kit/uiKit.ts'
import { pageMessages } from './pageMessages.ts'

/** Where the kit puts its own arguments. */
const ARGUMENTS = { field: '{0}', number: '{0}', count: '{1}' }

/**
 * Names those of the kit's own controls that the pages have, such as the cross in a field, in the language of the window.
 * Players hear these names.
 */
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
