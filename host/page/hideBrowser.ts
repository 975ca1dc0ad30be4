/** Keys with which the browser would open windows and questions of its own or print the page; the letters together with Ctrl or Cmd. */
const BROWSER_LETTERS = ['n', 't', 'h', 'j', 'u', 'o', 'p', 's']
const BROWSER_KEYS = ['F1', 'F7', 'F12']
/** With Shift as well, these open its tools for developers, and what it remembers. */
const TOOL_LETTERS = ['i', 'c', 'delete']

/** Keeps from the user what a browser offers for web pages. The page's own menus and keys come first. */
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
    // In these two places the browser's menu copies and pastes.
    if (!isTextField && !isOverSelection(event)) event.preventDefault()
  })
}

function isOverSelection({ clientX, clientY }: MouseEvent): boolean {
  const selection = getSelection()
  if (!selection || selection.isCollapsed) return false
  const lines = [...selection.getRangeAt(0).getClientRects()]
  return lines.some(({ left, right, top, bottom }) => left <= clientX && clientX <= right && top <= clientY && clientY <= bottom)
}
