import { ELYBY_ACCOUNTS } from '../network/services.ts'
import { tryParseUrl } from '../util/tryParseUrl.ts'

const { host } = new URL(ELYBY_ACCOUNTS)

/** Whether an account belongs to Ely.by. The game shows skins of Ely.by only with another authlib. */
export const isElyByAccount = (authority = ''): boolean => tryParseUrl(authority)?.host === host
