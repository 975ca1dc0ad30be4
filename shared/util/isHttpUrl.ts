import { tryParseUrl } from './tryParseUrl.ts'

/** Whether a text is an HTTP or HTTPS URL. */
export const isHttpUrl = (text: string) => /^https?:$/.test(tryParseUrl(text)?.protocol ?? '')
