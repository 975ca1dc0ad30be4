/*
 * Keeps the content and visibility of one picture dialog in a single reactive object: `show`
 * replaces all of it at once, and setting `isShown` to false closes the dialog.
 */
import { reactive, watch, type InjectionKey } from 'vue'

type ImageDialog = ReturnType<typeof useImageDialog>
export const kImageDialog: InjectionKey<ImageDialog> = Symbol('ImageDialog')

export function useImageDialog() {
  const dialog = reactive({
    /** URL of the picture that the dialog shows. */
    image: '',
    description: '',
    date: '' as string | number,
    isShown: false,
    show(image: string, { description = '', date = '' }: { description?: string; date?: string | number } = {}) {
      Object.assign(dialog, { image, description, date, isShown: true })
    },
  })
  watch(
    () => dialog.isShown,
    (isShown) => {
      // Description and date stay until the next `show` overwrites them.
      if (!isShown) dialog.image = ''
    },
  )
  return dialog
}
