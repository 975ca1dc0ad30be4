/*
 * Turns whatever a failed sign-in has thrown into one text for the user. A refusal that can be
 * read from the error comes first, then the types of UserException, and last the general
 * explanation shared with other pages. Each step returns as soon as it has a text, so special
 * cases must stay above general ones.
 */
import { isExceptionOf, UserException, type UserExceptions } from '#shared/exceptions/Exception'
import { explainError, type Texts } from '../shell/notifications/describeError.ts'
import { describeRefusal, readRefusal } from '../shell/notifications/refusals.ts'

const MESSAGES: Partial<Record<UserExceptions['type'], string>> = {
  loginInvalidCredentials: 'loginError.invalidCredentials',
  loginInternetNotConnected: 'loginError.badNetworkOrServer',
  loginReset: 'loginError.connectionReset',
  loginTimeout: 'loginError.timeout',
  userCheckGameOwnershipFailed: 'loginError.checkOwnershipFailed',
  userExchangeXboxTokenFailed: 'loginError.loginXboxFailed',
  userLoginMinecraftByXboxFailed: 'loginError.loginMinecraftByXboxFailed',
  userAcquireMicrosoftTokenFailed: 'loginError.acquireMicrosoftTokenFailed',
}

export function describeLoginError(error: unknown, texts: Texts): string {
  if (!error) return ''
  const { t: translate } = texts
  const refusal = readRefusal(error)
  if (refusal) return describeRefusal(refusal, translate)
  if (isExceptionOf(UserException, error)) {
    const { exception } = error
    if (exception.type === 'fetchMinecraftProfileFailed') {
      const { errorType, developerMessage } = exception
      // The Microsoft account has no Minecraft player: its user has never started the game, or does not own it.
      if (errorType === 'ProfileNotFoundError') return translate('loginError.noProfileForNewUser')
      return translate('loginError.fetchMinecraftProfileFailed', { reason: `${errorType}, ${developerMessage}` })
    }
    // Must come before the lookup in the table, which has a broader text for the same type and
    // would hide the age restriction.
    if (exception.type === 'userExchangeXboxTokenFailed' && exception.reason === 'BAD_AGE') {
      return translate('loginError.loginXboxAgeRestricted')
    }
    // The table is partial: a type without an entry, such as loginGeneral, goes on to the steps
    // below.
    const key = MESSAGES[exception.type]
    if (key) return translate(key)
    // Show the error's own message, such as the explanation that the authentication server has sent.
    if (exception.type === 'loginGeneral' && error.message) return error.message
  }
  return explainError(error, texts) ?? translate('loginError.requestFailed')
}
