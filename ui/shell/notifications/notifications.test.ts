import { readFileSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import { nextTick, ref } from 'vue'
import { parse } from 'yaml'
import { AnyError, InternalError } from '#shared/exceptions/AnyError'
import { LaunchException, ModpackException, NetworkException, UserException } from '#shared/exceptions/Exception'
import { CurseforgeApiError } from '#shared/market/CurseforgeV1Client'
import { ModerinthApiError } from '#shared/market/ModrinthV2Client'
import { AnswerError } from '#shared/network/readJson'
import { describeError } from './describeError.ts'
import { handleRejection, type ExceptionHandlers } from './useExceptionHandlers.ts'
import { useNotificationQueue, type Notification } from './useNotifier.ts'
import { useShownNotification } from './useShownNotification.ts'

const network = (exception: object) => ({ name: 'NetworkException', message: 'fetch failed', exception })
const http = (statusCode: number) => network({ type: 'httpException', code: 'HTTP_STATUS', statusCode, url: 'http://a.org/b', body: 'busy' })
// Creates the error of a market's client. Its body is a long HTML page, such as that of a proxy in front of the API.
const fromMarket = (status: number) => new ModerinthApiError('http://launcher/v1', status, '<!DOCTYPE html>'.repeat(400))

const english = parse(readFileSync(new URL('../../../locales/en.yaml', import.meta.url), 'utf8'))
const findText = (key: string) => key.split('.').reduce((group, name) => group?.[name], english) as string | undefined
/** Stand-in for the translation: returns the key of a text, and the values of its placeholders. */
const texts = {
  t: (key: string, values: Record<string, unknown> = {}) =>
    [key.replace('errors.', ''), ...(findText(key)!.match(/(?<=\{)\w+/g) ?? []).map((name) => values[name])].join(' '),
  te: (key: string) => typeof findText(key) === 'string',
}

test.each([
  [undefined, ''],
  [network({ type: 'networkException', code: 'CONNECTION_TIMED_OUT' }), 'ConnectTimeoutError'],
  [network({ type: 'networkException', code: 'NAME_NOT_RESOLVED' }), 'DNSNotFoundError'],
  [network({ type: 'networkException', code: 'PROXY_CONNECTION_FAILED' }), 'NoNetwork'],
  [new DOMException('signal timed out', 'TimeoutError'), 'NoNetwork'],
  [new TypeError('terminated'), 'NoNetwork'],
  [{ name: 'UpdateAsarError', message: 'Headers Timeout Error' }, 'NoNetwork'],
  [new UserException({ type: 'userAccessTokenExpired' }, 'Alex has to sign in again'), 'login.userRelogin'],
  [http(404), 'ServerLacks a.org'],
  [http(503), 'ServerTrouble a.org 503'],
  [fromMarket(502), 'ServerTrouble Modrinth 502'],
  [fromMarket(429), 'TooManyRequests'],
  [fromMarket(200), 'NotTheServer Modrinth'],
  [{ ...fromMarket(410), message: 'As it comes from a service' }, 'ServerRefusal Modrinth 410'],
  [new CurseforgeApiError('', 403, ''), 'MarketKeyMissing'],
  [new Error('In English'), 'In English'],
  [new Error(), 'Unexplained'],
  [new InternalError('InstanceDeleteError', 'In English', { cause: Object.assign(new Error(), { code: 'EACCES', path: '/.game.7' }) }), 'NotPermitted'],
  [new AnyError('FileProtectedError', 'In English', {}, { file: 'a.jar' }), 'FileProtectedError a.jar'],
  [new ModpackException({ type: 'invalidModpack', path: 'C:\\a.zip' }, 'In English'), 'invalidModpack a.zip'],
  [new LaunchException({ type: 'launchNoProperJava', javaPath: '' }), 'launchBlocked.launchNoProperJava.title'],
  [Object.assign(new Error('a.jar: EBUSY: rename'), { code: 'EBUSY', files: ['a.jar'] }), 'FileInUse'],
  [[{ message: 'Failed', statusCode: 403, url: 'http://a.org/b' }, new Error('Late'), new Error('Late')], 'ServerRefusal a.org 403\nLate'],
  [{ message: 'other side closed', unreachable: 'https://a.org', statusCode: 526, url: 'https://a.org/b' }, 'StrangeCertificate a.org'],
  [fromMarket(407), 'ProxyRefusal http://name:password@host:port'],
  [new AnswerError('Failed to load', 'https://a.org/b', 200), 'NotTheServer a.org'],
  [new AggregateError(['a', 'b'].map((host) => ({ message: `No digest of ${host}`, phase: 'validate', url: `https://${host}.org/c` }))), 'DamagedFile a.org'],
  [{ files: ['a', 'b', 'c', 'd'], reason: http(503) }, 'a\nb\nc\n…\nServerTrouble a.org 503'],
  [{ files: ['a'], reason: [http(404), http(404)] }, 'a\nMarketFileGoneError'],
  ['Gone', 'Gone'],
  [{ name: 'Exception', message: '', exception: { type: 'sqlite3Exception' } }, 'Unexplained'],
  [{ name: 'CancelledException', message: '', exception: { type: 'cancelled' } }, ''],
])('%j reads as %j', (error, text) => {
  expect(describeError(error, texts)).toBe(text)
})

test('an unhandled failure goes to the handlers of its kind, and only what none of them takes to the general ones', () => {
  const heard: unknown[] = []
  const handlers: ExceptionHandlers = {
    exceptionHandlers: new Map([
      ['NetworkException', { kind: NetworkException, handlers: [(exception: unknown) => heard.push(exception), () => heard.push('second')] }],
      ['LaunchException', { kind: LaunchException, handlers: [] }],
    ]),
    errorHandlers: [() => false, (error) => error?.claimed, vi.fn(() => true)],
  }
  const exception = { type: 'networkException', code: 'TIMED_OUT' }

  expect(handleRejection(handlers, network(exception))).toBe(true)
  expect(heard).toEqual([exception, 'second'])

  expect(handleRejection(handlers, { name: 'LaunchException', exception: {}, claimed: true })).toBe(true)
  expect(handlers.errorHandlers[2]).not.toHaveBeenCalled()
  expect(handleRejection({ ...handlers, errorHandlers: [] }, undefined)).toBe(false)
})

test('failures wait until what is on show has gone, each but once, and no longer than they hold', async () => {
  const queue = useNotificationQueue()
  const { isShown, notification } = useShownNotification(queue, String)
  const tell = async (...notifications: Notification[]) => {
    for (const each of notifications) {
      queue.push(each)
      await nextTick()
    }
  }
  let isOutdated = false
  const lacking = { files: ['a.jar'], toString: () => 'a.jar\nFull' }
  await tell(
    { title: 'Saved' },
    { title: 'Copied' },
    { level: 'error', title: 'Offline', isLasting: false },
    { level: 'error', title: 'Sky', topic: 'install', error: 1 },
    { level: 'error', title: 'Caves', error: 2, isOutdated: () => isOutdated },
    { level: 'error', title: 'Export', error: lacking },
    { level: 'error', title: 'Export', error: lacking },
    { level: 'error', title: 'Export of Sky', topic: 'export', error: lacking },
    { level: 'error', title: 'Farm', topic: 'farm', error: 'Full' },
    { level: 'error', title: 'Skin', error: 'Full' },
    { level: 'warning', title: 'Sky', topic: 'install', body: 'Without a.jar', isLasting: true },
  )
  isOutdated = true

  const seen = []
  while (isShown.value) {
    seen.push(notification.value.title + (notification.value.body ?? ''))
    isShown.value = false
    await nextTick()
  }
  expect(seen).toEqual(['Saved', 'Export', 'Farm', 'Skin', 'SkyWithout a.jar'])
})

test('what is still so stays on show, makes way for others, and goes once it is mended', async () => {
  const queue = useNotificationQueue()
  const { isShown, notification, stays } = useShownNotification(queue, String)
  const isMended = ref(false)
  queue.push({ title: 'Without a.jar', isLasting: true, isOutdated: () => isMended.value })
  await nextTick()
  expect(stays.value).toBe(true)
  queue.push({ title: 'Saved' })
  await nextTick()
  expect([notification.value.title, stays.value]).toEqual(['Saved', false])
  isShown.value = false
  await nextTick()
  expect([notification.value.title, isShown.value]).toEqual(['Without a.jar', true])
  isMended.value = true
  await nextTick()
  expect(isShown.value).toBe(false)
})
