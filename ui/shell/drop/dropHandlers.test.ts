/*
 * Sends made-up drag and paste events through a bare event target in place of the document, and
 * records which handler hears them.
 */
import { effectScope } from 'vue'
import { expect, test, vi } from 'vitest'

test('what is dropped or pasted goes to the page that was opened last, unless it comes from the page itself', async () => {
  const document = Object.assign(new EventTarget(), { matches: (): boolean => false })
  vi.stubGlobal('document', document)
  const { useDropHandlerRegistry } = await import('./dropHandlers.ts')
  const { dragover, registerHandler } = effectScope().run(useDropHandlerRegistry)!
  const heard: string[] = []
  const createHandler = (name: string) => ({
    onEnter: () => heard.push(`${name} enter`),
    onLeave: () => heard.push(`${name} leave`),
    onDrop: ({ files }: DataTransfer) => heard.push(`${name} ${files}`),
  })
  const drag = (type: string, relatedTarget?: object) => {
    const event = Object.assign(new Event(type, { cancelable: true }), { relatedTarget, dataTransfer: { files: 'a.zip' } })
    document.dispatchEvent(event)
    // True if the registry has accepted the event.
    return event.defaultPrevented
  }

  registerHandler(createHandler('first'))
  const remove = registerHandler(createHandler('second'))
  drag('dragenter')
  // With a `relatedTarget`, the pointer only moves between elements, so the handler hears nothing.
  drag('dragenter', {})
  drag('dragleave', {})
  expect([heard, dragover.value, drag('dragover')]).toEqual([['second enter'], true, true])
  drag('drop')
  remove()
  drag('dragenter')
  drag('dragleave')
  expect([heard.slice(1), dragover.value]).toEqual([['second a.zip', 'first enter', 'first leave'], false])

  // From here on the drag comes from the page, so it is neither accepted nor passed on. The first
  // drop ends that state, and the next one is accepted again.
  drag('dragstart')
  drag('dragenter')
  expect([drag('dragover'), drag('drop'), heard.length]).toEqual([false, false, 4])
  expect(drag('drop')).toBe(true)

  const paste = (files: string) => document.dispatchEvent(Object.assign(new Event('paste', { cancelable: true }), { clipboardData: { files } }))
  // `dispatchEvent` returns false for a paste that was taken over. Without files, it is left to
  // the browser.
  expect([paste('b.zip'), paste(''), heard.slice(5)]).toEqual([false, true, ['first b.zip']])
  // Makes the target of the paste count as a text field.
  document.matches = () => true
  expect(paste('c.zip')).toBe(true)
})
