import { tryParseUrl } from './tryParseUrl.ts'

/** Whether a text is an address of the web. */
export const isHttpUrl = (text: string) => /^https?:$/.test(tryParseUrl(text)?.protocol ?? '')
