import { MAX_LENGTH, type ExceptionDetails } from './exceptionDetails.ts'

type Properties = Record<string, unknown>

/** What Application Insights gets of one event, error, text or page. */
export interface TelemetryItem {
  time: string
  sampleRate: number
  tags: Record<string, string>
  data: { baseType: string; baseData: object }
}

interface ItemOptions {
  properties?: Properties
  /** In place of the client's tags of the same names. */
  tags?: Record<string, string>
  /** How many per cent of such items are sent. */
  sampleRate?: number
}

interface TelemetryClientOptions {
  /** As the service gives it out: "InstrumentationKey=…;IngestionEndpoint=…". */
  connectionString: string
  fetch: typeof fetch
  /** Takes out of a text what nobody else is to know. */
  mask?: (text: string) => string
}

/** How long items gather, in milliseconds, and how many are sent at once. */
const GATHER_TIME = 15_000
const MANY = 100
/** How many wait while there is no network. The oldest go first. */
const MAX_WAITING = 1000

/** Tells Application Insights what happens. It never fails and holds nobody up. */
export class TelemetryClient {
  /** What every item carries, by the service's names. */
  tags: Record<string, string> = {}
  private waiting: TelemetryItem[] = []
  private timer?: ReturnType<typeof setTimeout>
  private isAllowed?: boolean
  private readonly key: string
  private readonly address: string

  constructor(private readonly options: TelemetryClientOptions) {
    const fields = new Map(options.connectionString.split(';').map((field) => [field.split('=', 1)[0], field.slice(field.indexOf('=') + 1)]))
    this.key = fields.get('InstrumentationKey') ?? ''
    this.address = `${fields.get('IngestionEndpoint')?.replace(/\/$/, '')}/v2.1/track`
  }

  /** Follows the user's wish. Nothing is sent before it is known; when they refuse, what waits is forgotten. */
  allow(isAllowed: boolean) {
    this.isAllowed = isAllowed
    if (isAllowed) this.schedule()
    else this.waiting = []
  }

  trackEvent(name: string, { measurements, ...options }: ItemOptions & { measurements?: Record<string, number> } = {}) {
    this.track('EventData', { name, measurements }, options)
  }

  /** @param severityLevel 3 for an error, 4 when nothing goes on */
  trackException(exceptions: ExceptionDetails[], severityLevel = 3, options?: ItemOptions) {
    this.track('ExceptionData', { exceptions, severityLevel }, options)
  }

  trackPageView(page: { name: string; url: string; referrerUri: string }, options?: ItemOptions) {
    this.track('PageViewData', page, options)
  }

  /** A text that is too long goes out in several pieces. */
  trackTrace(message: string, { properties, ...options }: ItemOptions = {}) {
    const send = (text: string, more?: Properties) =>
      this.track('MessageData', { message: text, severityLevel: 1 }, { ...options, properties: { ...properties, ...more } })
    if (message.length <= MAX_LENGTH) return send(message)
    const totalChunks = Math.ceil(message.length / MAX_LENGTH)
    for (let chunkId = 1; chunkId <= totalChunks; chunkId++) {
      const chunk = message.slice((chunkId - 1) * MAX_LENGTH, chunkId * MAX_LENGTH)
      send(chunk, { chunkId, totalChunks, originalMessageLength: message.length })
    }
  }

  /** Takes an item that another client has made. */
  add(item: TelemetryItem) {
    if (this.isAllowed === false) return
    this.waiting.push(item)
    if (this.waiting.length > MAX_WAITING) this.waiting.shift()
    this.schedule()
  }

  /** Sends what waits. Without a network it goes on waiting. */
  async flush(signal?: AbortSignal) {
    clearTimeout(this.timer)
    this.timer = undefined
    while (this.isAllowed && this.waiting.length > 0) {
      const items = this.waiting.splice(0, MANY)
      if (await this.send(items, signal)) continue
      if (this.isAllowed) this.waiting.unshift(...items)
      return
    }
  }

  private track(baseType: string, data: object, { properties = {}, tags, sampleRate = 100 }: ItemOptions = {}) {
    if (Math.random() * 100 >= sampleRate) return
    // The service knows only texts.
    const texts = Object.entries(properties)
      .filter(([, value]) => value !== undefined)
      .map(([name, value]) => [name, typeof value === 'string' ? value : JSON.stringify(value)])
    const baseData = { ver: 2, properties: Object.fromEntries(texts), ...data }
    this.add({ time: new Date().toISOString(), sampleRate, tags: { ...tags }, data: { baseType, baseData } })
  }

  private schedule() {
    if (!this.isAllowed || this.timer || this.waiting.length === 0) return
    this.timer = setTimeout(() => void this.flush(), GATHER_TIME)
    // In the main process it must not keep the program from its end.
    ;(this.timer as { unref?: () => void }).unref?.()
  }

  private async send(items: TelemetryItem[], signal?: AbortSignal): Promise<boolean> {
    const { mask = (text) => text } = this.options
    const write = (item: TelemetryItem) => {
      const name = `Microsoft.ApplicationInsights.${this.key.replaceAll('-', '')}.${item.data.baseType.replace('Data', '')}`
      const record = { ver: 1, name, iKey: this.key, ...item, tags: { ...this.tags, ...item.tags } }
      return JSON.stringify(record, (_name, value) => (typeof value === 'string' ? mask(value) : value))
    }
    try {
      const headers = { 'content-type': 'application/x-json-stream' }
      const { status } = await this.options.fetch(this.address, { method: 'POST', headers, body: items.map(write).join('\n'), signal })
      // What the service refuses, it would refuse again.
      return status < 500 && status !== 429
    } catch {
      return false
    }
  }
}
