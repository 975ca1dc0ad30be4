import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { once } from 'node:events'
import { setTimeout as sleep } from 'node:timers/promises'
import { promisify } from 'node:util'
import type { Page } from 'puppeteer-core'
import { expect } from 'vitest'
import x11 from 'x11'
import { journey } from '../driver/journey.ts'

/** Takes a picture of the screen at the window's lower left corner, where the browser shows URLs of links. Screenshots of the page lack that. */
async function photographCorner(display: string, page: Page): Promise<Buffer> {
  const { client, screen } = await promisify<any, any>(x11.createClient as any)({ display })
  const corner = await page.evaluate(() => [screenX + 104, screenY + outerHeight - 20, 150, 16])
  const { data } = await promisify(client.GetImage).call(client, 2, screen[0].root, ...corner, 0xffffff)
  client.terminate()
  return data
}

journey('the browser asks nobody anything, and shows nothing of its own over the launcher', async ({ display, home, start }) => {
  const heard: string[] = []
  const proxy = createServer((request, response) => {
    heard.push(request.url!)
    response.destroy()
  })
  proxy.on('connect', (request, socket) => {
    heard.push(request.url!)
    socket.destroy()
  })
  await once(proxy.listen(0, '127.0.0.1'), 'listening')
  const address = `http://127.0.0.1:${(proxy.address() as AddressInfo).port}`
  // The launcher itself uses another proxy, which does not exist, so all requests here come from the browser.
  await home.skipSetup({ locale: 'de', httpProxy: 'http://127.0.0.1:1', httpProxyEnabled: true })
  const env = { LANG: 'C.UTF-8', HTTP_PROXY: address, HTTPS_PROXY: address, http_proxy: address, https_proxy: address }
  const launcher = await start({ env })
  const page = await launcher.page()

  const link = (await page.waitForSelector('nav a[href*="/me"]'))!
  // The browser contacts its maker a few seconds after its start, and shows a link's URL after one second.
  await sleep(10_000)
  const corner = await photographCorner(display.name, page)
  await link.hover()
  await sleep(2000)
  expect((await photographCorner(display.name, page)).equals(corner)).toBe(true)
  expect(heard).toEqual([])
  await page.keyboard.press('Tab')
  await link.focus()
  await page.keyboard.press('Enter')
  await page.waitForFunction(() => location.hash.includes('/me'))
  proxy.close()

  // The browser writes its preferences when it exits.
  await launcher.quit()
  const keepsNothing = { credentials_enable_service: false, autofill: { profile_enabled: false, credit_card_enabled: false } }
  expect(await home.readJson('browser/Default/Preferences')).toMatchObject(keepsNothing)
})
