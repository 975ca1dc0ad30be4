import { expect, test } from 'vitest'
import { createI18n } from './createI18n.ts'
import { definedLocales } from './messages.ts'

test.each([
  ['es-ES', 'quit', {}, 'Salir'],
  ['es-ES', 'showLauncher', {}, 'Show Launcher'],
  ['de', 'task.fail', {}, 'One Task Failed'],
  ['zh-CN', 'autoCloseHint', { time: 10 }, '本窗口将在 10 秒后自动关闭'],
  ['en', 'autoCloseHint', { time: '$&' }, 'This window will close in $& seconds'],
  ['en', 'autoCloseHint', {}, 'This window will close in {time} seconds'],
  ['en', 'task', {}, 'task'],
  ['en', 'quit.now', {}, 'quit.now'],
])('in %s, "%s" with %o reads "%s"', (locale, key, args, expected) => {
  const { use, t } = createI18n(definedLocales, 'en')
  use(locale)
  expect(t(key, args)).toBe(expected)
})
