/** Keys with which the browser would open its own windows and dialogs, or print the page. The letters count together with Ctrl or Cmd. */
const BROWSER_LETTERS = ['n', 't', 'h', 'j', 'u', 'o', 'p', 's']
const BROWSER_KEYS = ['F1', 'F7', 'F12']
/** Together with Ctrl and Shift, these open the developer tools and the dialog that deletes browsing data. */
const TOOL_LETTERS = ['i', 'c', 'delete']

/** Turns off the browser's own keys and context menu. Those of the page still work. */
export function hideBrowser() {
  window.addEventListener('keydown', (event) => {
    const letters = event.shiftKey ? [...BROWSER_LETTERS, ...TOOL_LETTERS] : BROWSER_LETTERS
    const isBrowserLetter = (event.ctrlKey || event.metaKey) && letters.includes(event.key.toLowerCase())
    const isTaskManager = event.shiftKey && event.key === 'Escape'
    if (isBrowserLetter || isTaskManager || BROWSER_KEYS.includes(event.key)) event.preventDefault()
  })
  window.addEventListener('contextmenu', (event) => {
    const [target] = event.composedPath()
    const isTextField = target instanceof Element && target.matches(':read-write, [readonly]')
    // In text fields and over selected text, the browser's menu offers copy and paste.
    if (!isTextField && !isOverSelection(event)) event.preventDefault()
  })
}

function isOverSelection({ clientX, clientY }: MouseEvent): boolean {
  const selection = getSelection()
  if (!selection || selection.isCollapsed) return false
  const lines = [...selection.getRangeAt(0).getClientRects()]
  return lines.some(({ left, right, top, bottom }) => left <= clientX && clientX <= right && top <= clientY && clientY <= bottom)
}
