import { decode, encode } from './copying.ts'
import { BINDING, PAGE_OBJECT, type HostMessage, type PageMessage, type PageObject } from './messages.ts'

export type Send = (message: PageMessage) => void

type Listener = (...args: any[]) => void

/** Sets `window.__tarqHost`, through which the bridge reaches the main process. The bridge then removes it. */
export function connectToHost(): Send {
  const globals = window as any
  const post: (text: string) => void = globals[BINDING]
  // Delete the function that sends messages to the launcher: scripts of the page must not find it.
  delete globals[BINDING]
  const send: Send = (message) => post(encode(message))

  let lastId = 0
  const calls = new Map<number, { resolve(value: any): void; reject(error: unknown): void }>()
  const files = new Map<number, File>()
  const listeners = new Map<string, Listener[]>()

  const call = (createMessage: (id: number) => PageMessage) =>
    new Promise<any>((resolve, reject) => {
      const id = ++lastId
      send(createMessage(id))
      calls.set(id, { resolve, reject })
    })

  const receive = (message: HostMessage) => {
    if (message.type === 'push') {
      for (const listener of listeners.get(message.channel) ?? []) listener(...message.args)
      return
    }
    const { resolve, reject } = calls.get(message.id)!
    calls.delete(message.id)
    if (message.type === 'answer') resolve(message.result)
    else reject(toError(message.error))
  }

  globals.__tarqHost = {
    invoke: (channel: string, args: unknown[]) => call((id) => ({ type: 'invoke', id, channel, args })),
    on(channel: string, listener: Listener) {
      listeners.set(channel, [...(listeners.get(channel) ?? []), listener])
    },
    /** Resolves with the path of a file that the user has dropped or chosen. */
    getPathForFile: (file: File) =>
      call((id) => {
        files.set(id, file)
        return { type: 'path', id }
      }),
  }

  // Keep the original `fetch`, as scripts of the page may replace it later.
  const { fetch } = window
  const pageObject: PageObject = {
    receive(texts) {
      for (const text of texts) {
        try {
          receive(decode(text))
        } catch (error) {
          // An error in one listener for messages must not stop the others.
          reportError(error)
        }
      }
    },
    async fetchMessages(url) {
      const answer = await fetch(url)
      pageObject.receive(await answer.json())
    },
    takeFile(id) {
      const file = files.get(id)
      files.delete(id)
      return file
    },
    notify(id, title, options) {
      new Notification(title, options).onclick = () => send({ type: 'notification-click', id })
    },
  }
  Object.defineProperty(globals, PAGE_OBJECT, { value: pageObject })
  return send
}

function toError(record: any) {
  return typeof record?.message === 'string' ? Object.assign(new Error(record.message), record) : record
}
