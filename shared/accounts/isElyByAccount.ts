import { ELYBY_ACCOUNTS } from '../network/services.ts'
import { tryParseUrl } from '../util/tryParseUrl.ts'

const { host } = new URL(ELYBY_ACCOUNTS)

/** Whether Ely.by vouches for the player. Their game then needs another library to show skins. */
export const isElyByAccount = (authority = ''): boolean => tryParseUrl(authority)?.host === host
