import { MAX_LENGTH, type ExceptionDetails } from './exceptionDetails.ts'

type Properties = Record<string, unknown>

/** A record in the format of Application Insights, for an event, error, log text or page view. */
export interface TelemetryItem {
  time: string
  sampleRate: number
  tags: Record<string, string>
  data: { baseType: string; baseData: object }
}

interface ItemOptions {
  properties?: Properties
  /** Tags of this item that replace the client's tags of the same names. */
  tags?: Record<string, string>
  /** Percentage of items of this kind that are sent. */
  sampleRate?: number
}

interface TelemetryClientOptions {
  /** Connection string from Application Insights: "InstrumentationKey=…;IngestionEndpoint=…". */
  connectionString: string
  fetch: typeof fetch
  /** Removes personal data from a text before it is sent. */
  mask?: (text: string) => string
}

/** Time for which items are collected before they are sent, in ms, and the maximum number of items in one request. */
const GATHER_TIME = 15_000
const MANY = 100
/** Maximum number of items that wait for a network connection. Beyond it, the oldest are dropped. */
const MAX_WAITING = 1000

/** Sends telemetry to Application Insights. Its methods never throw or block. */
export class TelemetryClient {
  /** Tags that are added to every item, by the names of Application Insights. */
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

  /** Sets whether the user allows telemetry. Until this is called, items wait; if the user refuses, they are deleted. */
  allow(isAllowed: boolean) {
    this.isAllowed = isAllowed
    if (isAllowed) this.schedule()
    else this.waiting = []
  }

  trackEvent(name: string, { measurements, ...options }: ItemOptions & { measurements?: Record<string, number> } = {}) {
    this.track('EventData', { name, measurements }, options)
  }

  /** @param severityLevel 3 for an error, 4 if the launcher cannot continue */
  trackException(exceptions: ExceptionDetails[], severityLevel = 3, options?: ItemOptions) {
    this.track('ExceptionData', { exceptions, severityLevel }, options)
  }

  trackPageView(page: { name: string; url: string; referrerUri: string }, options?: ItemOptions) {
    this.track('PageViewData', page, options)
  }

  /** Sends a text, split into several items if it is too long for one. */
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

  /** Adds an item that another client created. */
  add(item: TelemetryItem) {
    if (this.isAllowed === false) return
    this.waiting.push(item)
    if (this.waiting.length > MAX_WAITING) this.waiting.shift()
    this.schedule()
  }

  /** Sends all waiting items. Without a network connection, they keep waiting. */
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
    // Application Insights accepts only strings as properties.
    const texts = Object.entries(properties)
      .filter(([, value]) => value !== undefined)
      .map(([name, value]) => [name, typeof value === 'string' ? value : JSON.stringify(value)])
    const baseData = { ver: 2, properties: Object.fromEntries(texts), ...data }
    this.add({ time: new Date().toISOString(), sampleRate, tags: { ...tags }, data: { baseType, baseData } })
  }

  private schedule() {
    if (!this.isAllowed || this.timer || this.waiting.length === 0) return
    this.timer = setTimeout(() => void this.flush(), GATHER_TIME)
    // A running timer would keep the main process from exiting.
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
      // After other statuses than these, nothing is sent again: Application Insights has accepted the items, or would reject them again.
      return status < 500 && status !== 429
    } catch {
      return false
    }
  }
}
