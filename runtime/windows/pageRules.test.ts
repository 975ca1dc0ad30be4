/*
 * Checks the rules for which pages may send messages to the main process, which addresses may be
 * opened outside of the launcher, and what size a window asks for. The rules depend on nothing but
 * their arguments, so tables of inputs and expected results are enough and no window is created.
 */
import { expect, test } from 'vitest'
import { isExternalAddress, isLauncherPage, parseWindowFeatures } from './pageRules.ts'

const app = 'https://pages.example.org/launcher/'

test.each([
  ['http://tarq.runtime/logger.html', true],
  ['https://pages.example.org/other', true],
  ['https://tarq.runtime/index.html', false],
  ['http://tarq.runtime.example.org/', false],
  ['http://tarq.runtime@example.org/', false],
  ['http://tarq.runtime:8080/', false],
  ['http://pages.example.org/launcher/', false],
  ['https://pages.example.org:444/', false],
  ['data:text/html,hello', false],
  ['about:blank', false],
  ['no address', false],
])('%s reaches the main process: %s', (url, expected) => {
  expect(isLauncherPage(url, app)).toBe(expected)
  // A data: URL has no origin of its own, so here a page can match through the built-in host
  // alone. Without that rule, about:blank and data: pages would equal such an app, as all of them
  // report the origin "null".
  expect(isLauncherPage(url, 'data:text/html,another')).toBe(expected && url.startsWith('http://tarq.runtime/'))
})

test('only addresses that cannot start a program go to the system', () => {
  const urls = ['https://example.org', 'mailto:a@example.org', 'file:///etc/passwd', 'ms-msdt:/id', 'javascript:1', 'tarq://launcher/app']
  expect(urls.filter(isExternalAddress)).toEqual(['https://example.org', 'mailto:a@example.org'])
})

test.each([
  ['', { width: 1024, height: 768, minWidth: 600, minHeight: 600 }],
  ['width=500,height=400', { width: 500, height: 400, minWidth: 600, minHeight: 600 }],
  ['width=500, height=400', { width: 500, height: 768, minWidth: 600, minHeight: 600 }],
  ['min-width=300,min-height=200,width=wide', { width: 1024, height: 768, minWidth: 300, minHeight: 200 }],
])('the window features "%s" ask for a size', (features, expected) => {
  expect(parseWindowFeatures(features)).toEqual(expected)
})
