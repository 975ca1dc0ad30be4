/*
 * Drives a real browser on a display of its own through `ChromiumHost`, and looks at the result
 * from three sides: the window object, the page by `evaluate`, and the desktop by X tools. The
 * tests share one host, whose request handler stands in for the network: it notes each URL in
 * `requested` and answers from `pages` or from files in `folder`. Windows are closed and the notes
 * emptied after each test, but entries in `pages` stay. What the browser or the window manager
 * does in its own time is polled for.
 */
import { execFileSync } from 'node:child_process'
import { once } from 'node:events'
import { createReadStream, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { PassThrough } from 'node:stream'
import { build } from 'vite'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { startDisplay, withoutXClient, type Display } from '#tests/driver/display'
import { hasLinuxDesktop } from '#tests/support/conditions'
import { createTestFolder } from '#tests/support/folders'
import type { PageResponse, WindowOptions } from '../DesktopHost.ts'
import { ChromiumHost } from './ChromiumHost.ts'
import type { ChromiumWindow } from './ChromiumWindow.ts'
import { findBrowser } from './findBrowser.ts'

const ORIGIN = 'http://launcher.test'

/** A page that asks to stay when its window is closed. */
const BUSY_PAGE = '<title>Busy</title><script>onbeforeunload = (event) => event.preventDefault()</script>'

const folder = createTestFolder()
/**
 * Has to be the folder that the host itself uses, as two tests find the running browser by this
 * path.
 */
const profile = join(folder, 'host-test', 'browser')
let display: Display
let host: ChromiumHost
const requested: string[] = []
/**
 * HTML by path, filled by the tests. A path without an entry gets a plain page with the title
 * "Page".
 */
const pages: Record<string, string> = {}
/**
 * Has to be set by a test before its page asks for `/slow`.
 */
let answerSlowly: (signal: AbortSignal) => Promise<PageResponse>

beforeAll(async () => {
  display = await startDisplay()
  vi.stubEnv('DISPLAY', display.name)
  // No server answers on this port: the browser has to reach the launcher without the system's proxy.
  vi.stubEnv('http_proxy', 'http://127.0.0.1:9')
  // Set before the host is created, so that its data goes to the test's folder and not to the
  // user's own.
  for (const name of ['XDG_CONFIG_HOME', 'XDG_CACHE_HOME']) vi.stubEnv(name, folder)
  const input = join(import.meta.dirname, '../page/main.ts')
  const output = { format: 'iife', entryFileNames: 'host.js' } as const
  await build({ configFile: false, publicDir: false, logLevel: 'error', build: { outDir: folder, rolldownOptions: { input, output } } })
  // Stands in for the program that a window names as its bridge `main`. It moves the launcher's
  // object to `host`, the name that the tests use in pages.
  writeFileSync(join(folder, 'main.js'), 'window.host = window.__tarqHost; delete window.__tarqHost')

  host = createHost('host-test')
  await host.whenReady()
}, 60_000)

function createHost(name: string): ChromiumHost {
  const created = new ChromiumHost({
    name,
    title: 'Test',
    version: '1.2.3',
    pageProgramFolder: folder,
    trustedOrigin: ORIGIN,
    lastingFiles: `${ORIGIN}/lasting/`,
  })
  created.setRequestHandler(async ({ url, method, headers, body, signal }): Promise<PageResponse> => {
    requested.push(url)
    const { pathname, host: name } = new URL(url)
    if (name === 'api.test') {
      // Repeats the request in the answer, with the body as hex, so that a byte lost or changed on
      // the way would show.
      return { status: 200, headers: { 'access-control-allow-origin': '*' }, body: `${method} ${headers['x-key']} ${body?.toString('hex')}` }
    }
    // A status code that Node has no text for.
    if (pathname === '/away') return { status: 522, headers: {} }
    if (pathname === '/lasting/missing') return { status: 404, headers: {} }
    // Opens the file anew for each request, so a changed file would show if the browser asked
    // again.
    if (pathname.startsWith('/lasting/')) return { status: 200, headers: {}, body: createReadStream(join(folder, 'kept')) }
    if (pathname === '/slow') return answerSlowly(signal!)
    if (pathname === '/film') return { status: 200, headers: {}, body: createReadStream(join(folder, 'film')) }
    return { status: 200, headers: { 'content-type': 'text/html' }, body: pages[pathname] ?? '<title>Page</title>' }
  })
  return created
}

afterEach(async () => {
  await Promise.all(host.getWindows().map((window) => window.close()))
  // Emptied in place, as the request handler holds on to this same array.
  requested.length = 0
})

afterAll(async () => {
  // The browser needs the display until it has ended, so the display goes last.
  await host.close()
  await display.close()
})

/**
 * Resolves when the window is ready to show, even if it stays hidden. The default for `from` is
 * read at each call, after `beforeAll` has set `host`.
 */
async function open(options: Partial<WindowOptions> = {}, from = host): Promise<ChromiumWindow> {
  const window = await from.createWindow({ title: 'Test', url: `${ORIGIN}/`, bridge: 'main', width: 600, height: 400, ...options })
  await new Promise<void>((resolve) => window.once('ready-to-show', resolve))
  return window as ChromiumWindow
}

/**
 * The programs inherit this process's environment, and with it the stubbed `DISPLAY`. An exit code
 * other than 0 throws.
 */
const runOnDisplay = (program: string, ...args: string[]) => execFileSync(program, args, { encoding: 'utf8' })

/** Number of windows that the window manager manages. */
const countShownWindows = () => runOnDisplay('xprop', '-root', '_NET_CLIENT_LIST').split('0x').length - 1

test.runIf(hasLinuxDesktop)('a window shows the page alone, at its place, and the desktop can change it', async () => {
  const window = await open({ x: 100, y: 150 })
  await expect.poll(() => window.isFocused()).toBe(true)
  expect(await window.getBounds()).toEqual({ x: 100, y: 150, width: 600, height: 400 })
  // An address bar or tabs would take some of the height.
  expect(await window.evaluate('[innerWidth, innerHeight]')).toEqual([600, 400])

  // Collects the events of all the following steps. They are compared once at the end, so a
  // surplus event fails the test too.
  const events: string[] = []
  for (const event of ['maximize', 'unmaximize', 'minimize', 'restore', 'closed'] as const) window.on(event, () => events.push(event))
  await window.maximize()
  await expect.poll(() => window.isMaximized()).toBe(true)
  // Hiding is not minimizing: it adds no event to the list, and the window is still maximized when
  // it is shown again.
  await window.hide()
  expect([window.isVisible(), window.isFocused()]).toEqual([false, false])
  await window.show()
  expect([window.isVisible(), window.isMaximized()]).toEqual([true, true])
  await window.minimize()
  await expect.poll(() => [window.isVisible(), window.isMinimized(), window.isMaximized()]).toEqual([false, true, true])
  await window.restore()
  // A window that was minimized while maximized comes back maximized. Only `unmaximize` returns it
  // to its first place and size.
  await expect.poll(() => [window.isVisible(), window.isMaximized()]).toEqual([true, true])
  await window.unmaximize()
  await expect.poll(() => window.getBounds()).toEqual({ x: 100, y: 150, width: 600, height: 400 })
  await window.close()
  expect(events).toEqual(['maximize', 'minimize', 'restore', 'unmaximize', 'closed'])
})

test.runIf(hasLinuxDesktop)('a window that is to stay hidden is not seen before it is shown', async () => {
  const window = await open({ show: false, maximized: true })
  expect(window.isVisible()).toBe(false)
  // The window manager does not know the window at all, so it cannot appear in a taskbar either.
  expect(countShownWindows()).toBe(0)
  await window.show()
  expect(countShownWindows()).toBe(1)
  // `open` asks for a width of 600, so the larger width shows that `maximized` took effect
  // although the window started hidden.
  await expect.poll(() => window.evaluate('[document.visibilityState, outerWidth]')).toEqual(['visible', 1280])
})

test.runIf(hasLinuxDesktop)('without an X server, a hidden window is a minimized one, which the user can bring back', async () => {
  // The host is created under this stub, so it has to manage its windows without the help of X.
  vi.stubEnv('DISPLAY', withoutXClient(display.name))
  const plain = createHost('plain-test')
  try {
    pages['/busy'] = BUSY_PAGE
    const window = await open({ url: `${ORIGIN}/busy`, show: false, maximized: true }, plain)
    expect([window.nativeId, window.isVisible()]).toEqual([undefined, false])
    await window.show()
    expect([window.isVisible(), window.isMaximized()]).toEqual([true, true])

    // `xdotool` prints one window per line, and the first is taken. The search goes by the page's
    // title.
    const [id] = runOnDisplay('xdotool', 'search', '--name', 'Busy').split('\n')
    // The window has to come back from both states, normal and full screen.
    for (const isFullScreen of [false, true]) {
      await window.setFullScreen(isFullScreen)
      // This counts as a click, without which the page may not ask to stay.
      await expect.poll(() => window.evaluate('document.hidden')).toBe(false)
      // The page asks to stay, so the key takes the window out of sight instead of ending it, and
      // the next activation finds it again.
      runOnDisplay('xdotool', 'windowactivate', '--sync', id!, 'key', 'alt+F4')
      await expect.poll(() => window.isVisible()).toBe(false)
      await expect.poll(() => window.evaluate('document.hidden')).toBe(true)
      runOnDisplay('xdotool', 'windowactivate', '--sync', id!)
      await expect.poll(() => window.isVisible()).toBe(true)
    }
  } finally {
    // `afterEach` closes only the windows of the shared host, so this one is closed here, still
    // under its own `DISPLAY`. The stub would otherwise reach the tests that follow.
    await plain.close()
    vi.stubEnv('DISPLAY', display.name)
  }
})

test.runIf(hasLinuxDesktop)('a page that is busy goes on out of sight when its window is closed, and can be loaded anew', async () => {
  pages['/busy'] = BUSY_PAGE
  const window = await open({ url: `${ORIGIN}/busy` })
  await expect.poll(() => window.isFocused()).toBe(true)
  // The key goes to whichever window has the focus, which is why the test waits for it first.
  const press = (key: string) => runOnDisplay('xdotool', 'key', key)
  // A reload by the user and one by the page. The timeout lets `evaluate` return before its page
  // goes away.
  for (const reload of [() => press('F5'), () => window.evaluate('void setTimeout(() => location.reload())')]) {
    // The mark lives on the page's `window` object, so it is gone as soon as a new document has
    // replaced the old one.
    await window.evaluate('window.isOld = true')
    // On a busy machine, the browser can miss a key right after a window has opened.
    const reloadIfOld = async () => {
      const isOld = await window.evaluate('window.isOld')
      if (isOld) await reload()
      return isOld
    }
    // Repeats the reload every two seconds at most, until the mark reads as undefined.
    await expect.poll(reloadIfOld, { interval: 2000 }).toBeUndefined()
    // A reload also raises `beforeunload`, but must not be taken for the closing of the window.
    expect(window.isVisible()).toBe(true)
  }
  await window.evaluate('window.isOld = true')
  press('alt+F4')
  await expect.poll(() => window.isVisible()).toBe(false)
  // The mark is still there, so the page went on and was not loaded again.
  expect(await window.evaluate('window.isOld')).toBe(true)
})

test.runIf(hasLinuxDesktop)('calls and pushes carry copies of values, failures keep their fields, and pushes keep their order', async () => {
  const window = await open({
    onMessage(channel, args) {
      if (channel === 'fail') throw Object.assign(new TypeError('no'), { code: 5 })
      return {
        args,
        list: [
          new (class Entry {
            name = 'one'
            /**
             * Methods lie on the prototype, which a copy does not carry: the page gets the plain
             * object `{ name: 'one' }`.
             */
            go() {}
          })(),
        ],
        absent: undefined,
      }
    },
  })
  // JSON would lose each of these: undefined in a list, a byte array, a map, and a key whose value
  // is undefined.
  const answer = `host.invoke('echo', [undefined, new Uint8Array([1, 2]), new Map([['a', { b: undefined }]])])`
  expect(
    await window.evaluate(`${answer}.then(({ args: [none, bytes, map], list, ...rest }) =>
    [none === undefined, bytes.length, 'b' in map.get('a'), list, 'absent' in rest])`),
  ).toEqual([true, 2, true, [{ name: 'one' }], true])
  expect(await window.evaluate(`host.invoke('fail', []).catch((error) => [error instanceof Error, error.name, error.message, error.code])`)).toEqual([
    true,
    'TypeError',
    'no',
    5,
  ])

  await window.evaluate(`window.got = []; host.on('count', (number) => got.push(number))`)
  const numbers = Array.from({ length: 500 }, (_, index) => index)
  // Sent without waiting in between, so that pushes which overtake each other would show as
  // numbers out of order.
  for (const number of numbers) window.send('count', number)
  await expect.poll(() => window.evaluate('got')).toEqual(numbers)
})

test.runIf(hasLinuxDesktop).each(['/', '/strict'])('long messages reach %s whole and in their place among the short ones', async (path) => {
  // This policy forbids the page to fetch anything, so long messages must also arrive without a
  // connection by the page's own scripts.
  pages['/strict'] = `<meta http-equiv="Content-Security-Policy" content="connect-src 'none'">`
  // 10 characters, 50,000 times, make 500,000. The umlaut and the ß take two bytes each in UTF-8,
  // and quotes and line breaks need escapes, so a length counted in the wrong unit would show.
  const long = 'Größe "1"\n'.repeat(50_000)
  const window = await open({ url: ORIGIN + path, onMessage: () => long })
  // Pages can replace global functions, and messages have to arrive even then.
  await window.evaluate(`window.got = []; host.on('text', (text) => got.push(text.length)); fetch = undefined`)
  // The short texts could overtake the long ones if they took a quicker way.
  for (const text of ['a', long, 'bc', long.slice(5)]) window.send('text', text)
  expect(await window.evaluate(`host.invoke('read', []).then((text) => text === ${JSON.stringify('Größe "1"\n')}.repeat(50000))`)).toBe(true)
  // Read without polling: the answer to `invoke` was requested after the four pushes, and they are
  // expected to be there before it.
  expect(await window.evaluate('got')).toEqual([1, long.length, 2, long.length - 5])
})

test.runIf(hasLinuxDesktop)('only the main page on its own origin reaches the launcher, and no frame within it', async () => {
  // The embedded page knows the function's name and the format of messages, and tries to send one.
  const attack = `<script>
    try { __tarqPost('[{"type":1,"id":2,"channel":3,"args":4},"invoke",1,"attack",[]]') } catch (error) {}
    parent.postMessage(typeof __tarqHost, '*')
  </script>`
  // One frame shares the page's origin and the other does not. Neither may reach the launcher.
  pages['/frames'] = `<iframe src="/attack"></iframe><iframe src="https://foreign.test/attack"></iframe>`
  pages['/attack'] = attack
  const onMessage = vi.fn()
  const window = await open({ url: `${ORIGIN}/frames`, onMessage })
  await expect.poll(() => requested.filter((url) => url.endsWith('/attack')).length).toBe(2)
  // Shows that the way to the launcher works here, so a list without "attack" means something.
  await window.evaluate(`host.invoke('honest', [])`)
  expect(onMessage.mock.calls.map(([channel]) => channel)).toEqual(['honest'])

  // A page of another origin that is loaded in the window itself cannot reach the launcher either.
  await window.loadUrl('https://foreign.test/attack')
  await expect.poll(() => window.evaluate('[location.host, typeof host]')).toEqual(['foreign.test', 'undefined'])
  // Sending to a page of another origin must not throw.
  window.send('secret', 1)
  expect(onMessage).toHaveBeenCalledOnce()
})

test.runIf(hasLinuxDesktop)('the program decides which windows pages open and where they go', async () => {
  // Returning false keeps the page where it is.
  const onNavigate = vi.fn(() => false)
  const onWindowOpen = vi.fn(({ url }) => (url.startsWith(ORIGIN) ? { title: 'Second', bridge: 'main' as const, width: 300, height: 200 } : undefined))
  pages['/links'] = '<a id="outside" target="_blank" href="https://outside.test/">1</a><a id="away" href="https://away.test/">2</a>'
  const window = await open({ url: `${ORIGIN}/links`, onNavigate, onWindowOpen })
  await window.evaluate(`outside.click(); away.click(); open('/second', 'app', 'width=300')`)
  await expect.poll(() => host.getWindows().length).toBe(2)

  const second = host.getWindows()[1]
  // Path and type in one string: `/second` and `object`. The bridge is there in a window that a
  // page has opened, too.
  await expect.poll(() => second.evaluate('location.pathname + typeof host')).toBe('/secondobject')
  expect(onWindowOpen.mock.calls.map(([request]) => request)).toEqual([
    { url: 'https://outside.test/', frameName: '_blank', features: '' },
    { url: `${ORIGIN}/second`, frameName: 'app', features: 'width=300' },
  ])
  expect(onNavigate).toHaveBeenCalledWith('https://away.test/', window)
  expect(await window.evaluate('location.pathname')).toBe('/links')
  // The refused address was not even asked for.
  expect(requested).not.toContain('https://away.test/')
})

test.runIf(hasLinuxDesktop)('a window that nobody asked for is closed before it loads anything', async () => {
  await open()
  // A second start of the browser with the same profile opens a window in the running browser.
  const rights = process.getuid?.() === 0 ? ['--no-sandbox'] : []
  // Returns when the second process has ended, by which time it has handed its address to the
  // running browser.
  execFileSync(findBrowser(), [`--user-data-dir=${profile}`, ...rights, 'https://unasked.test/'], { stdio: 'ignore' })
  // The unasked window may appear for a moment, so the count is polled until only the first window
  // is left.
  await expect.poll(countShownWindows).toBe(1)
  expect(host.getWindows()).toHaveLength(1)
  expect(requested).not.toContain('https://unasked.test/')
})

test.runIf(hasLinuxDesktop)('long answers arrive whole, and players get the part of a film that they ask for', async () => {
  // The byte at position n is n % 251, so position 252 holds 1. As 251 does not divide a block
  // size such as 256, a part read from the wrong block would differ.
  writeFileSync(join(folder, 'film'), Buffer.from(Array.from({ length: 300_000 }, (_, index) => index % 251)))
  const window = await open()
  expect(await window.evaluate(`fetch('/film').then((answer) => answer.arrayBuffer()).then((bytes) => bytes.byteLength)`)).toBe(300_000)
  const part = await window.evaluate(`fetch('/film', { headers: { range: 'bytes=252-254' } })
    .then(async (answer) => [answer.status, answer.headers.get('content-range'), ...new Uint8Array(await answer.arrayBuffer())])`)
  // Both ends of a range count: 252 to 254 are three bytes.
  expect(part).toEqual([206, 'bytes 252-254/300000', 1, 2, 3])
})

test.runIf(hasLinuxDesktop).each(['gives it up', 'is closed'])('a request is stopped when its page %s, and its late answer is dropped', async (way) => {
  const window = await open()
  const body = new PassThrough()
  // Answers only after the request was stopped, so the answer is sure to come too late.
  answerSlowly = async (signal) => {
    await once(signal, 'abort')
    return { status: 200, headers: {}, body }
  }
  // `void` keeps `evaluate` from waiting for a fetch that has no end.
  await window.evaluate("window.request = new AbortController(); void fetch('/slow', { signal: request.signal })")
  // The request has to reach the handler first, or there would be nothing to stop.
  await expect.poll(() => requested).toContain(`${ORIGIN}/slow`)
  await (way === 'is closed' ? window.close() : window.evaluate('request.abort()'))
  // An answer that nobody reads has to be destroyed, or a file behind it would stay open.
  await expect.poll(() => body.destroyed).toBe(true)
})

test.runIf(hasLinuxDesktop)('the browser keeps a file that is said never to change', async () => {
  const window = await open()
  // The `%20` shows that the address is encoded and decoded equally often: it travels as `%2520`
  // and must arrive as `%20`.
  const read = () => window.evaluate("fetch('/lasting/file?a=%20b').then((answer) => answer.text())")
  writeFileSync(join(folder, 'kept'), 'first')
  expect(await read()).toBe('first')
  writeFileSync(join(folder, 'kept'), 'second')
  // The file has changed, but the browser answers from its cache, and the handler sees one request
  // in all.
  expect(await read()).toBe('first')
  expect(requested.filter((url) => url.includes('lasting'))).toEqual([`${ORIGIN}/lasting/file?a=%20b`])
  expect(await window.evaluate("fetch('/lasting/missing').then((answer) => answer.status)")).toBe(404)
  expect(await window.evaluate("fetch('/away').then((answer) => answer.status)")).toBe(522)
})

test.runIf(hasLinuxDesktop)('pages may ask other origins with any method and header', async () => {
  const window = await open()
  // For a PUT with a header of its own, browsers first ask the other origin for permission. The
  // bytes 0 and 255 would not survive a way through text.
  const request = `fetch('https://api.test/', { method: 'PUT', headers: { 'x-key': '1' }, body: new Uint8Array([0, 255]) })`
  expect(await window.evaluate(`${request}.then((answer) => answer.text())`)).toBe('PUT 1 00ff')
})

test.runIf(hasLinuxDesktop)('the page learns where a dropped file lies, and that a file of its own lies nowhere', async () => {
  const path = join(folder, 'pack.zip')
  writeFileSync(path, '')
  const window = await open()
  // Browsers drop a file on a page only if it cancels `dragover`.
  await window.evaluate(`ondragover = (event) => event.preventDefault()
    ondrop = (event) => { event.preventDefault(); window.file = event.dataTransfer.files[0] }`)
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    // The brackets let TypeScript reach a private member.
    await window['parts'].session.send('Input.dispatchDragEvent', { type, x: 50, y: 50, data: { items: [], files: [path], dragOperationsMask: 1 } })
  }
  // `map` calls the function without its object, so it has to work on its own. A file made by a
  // script has no path, which gives an empty string.
  expect(await window.evaluate(`Promise.all([file, new File([], 'own')].map(host.getPathForFile))`)).toEqual([path, ''])
})

test.runIf(hasLinuxDesktop)('when the browser is killed its windows are closed, and the next window starts it again, even one on its way', async () => {
  // The browser's child processes can carry the same flag, so the oldest match is taken. The
  // pattern leaves out the leading dashes, which `pgrep` would read as an option.
  const kill = () => process.kill(Number(runOnDisplay('pgrep', '--oldest', '--full', `user-data-dir=${profile}`)), 'SIGKILL')
  const window = await open()
  const closed = vi.fn()
  window.on('closed', closed)
  // Listens before the kill, so that the event cannot be missed.
  const allClosed = new Promise<void>((resolve) => host.once('window-all-closed', resolve))
  kill()
  await allClosed
  // By the time of `window-all-closed`, the window has reported its end exactly once and has left
  // the list.
  expect([closed.mock.calls.length, window.isDestroyed(), host.getWindows()]).toEqual([1, true, []])
  await open()
  // Not awaited, so that the kill hits the browser while the window is being opened. The promise
  // still has to give a working window.
  const next = open()
  kill()
  expect(await (await next).evaluate('document.title')).toBe('Page')

  // This listener opens a window before Node reports that the browser's process has ended.
  const reopened = new Promise<ChromiumWindow>((resolve) => host.once('window-all-closed', () => resolve(open())))
  kill()
  // A native id shows that the new window really exists on the display.
  expect((await reopened).nativeId).toBeTruthy()
})
