/*
 * Accepts absolute http and https URLs; unparsable text gives false.
 */
import { tryParseUrl } from './tryParseUrl.ts'

export const isHttpUrl = (text: string) => /^https?:$/.test(tryParseUrl(text)?.protocol ?? '')
