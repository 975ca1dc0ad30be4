/** Whether Ctrl, or Cmd on macOS, is held: the key for shortcuts and for selecting several items. */
export const hasCommandKey = ({ ctrlKey, metaKey }: Pick<KeyboardEvent | MouseEvent, 'ctrlKey' | 'metaKey'>) => ctrlKey || metaKey
