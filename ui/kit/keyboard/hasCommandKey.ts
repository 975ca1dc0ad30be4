/** Whether the key of shortcuts is held, which also picks several things: Cmd on macOS, whose Ctrl+click opens menus, or Ctrl. */
export const hasCommandKey = ({ ctrlKey, metaKey }: Pick<KeyboardEvent | MouseEvent, 'ctrlKey' | 'metaKey'>) => ctrlKey || metaKey
