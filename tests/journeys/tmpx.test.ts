/*
 * Starts one launcher and prints what its page and its BaseService answer. Nothing is asserted, so
 * the result has to be read in the console. The launcher quits before its logs are read.
 */
import { journey } from '../driver/journey.ts'
import { readdirSync, readFileSync } from 'node:fs'
import { setTimeout as sleep } from 'node:timers/promises'
journey('x', async ({ home, start }) => {
  const launcher = await start({ env: { CURSEFORGE_API_KEY: 'k' } })
  const page = await launcher.page()
  // The function runs inside the page, so the method name and arguments have to be handed over as
  // values. A rejected call turns into an object with `err`, which is printed like an answer and
  // does not end the journey.
  const call = (m: string, ...a: any[]) => page.evaluate((m, a) => (window as any).serviceChannels.open('BaseService').call(m, ...a).catch((e: any) => ({ err: e })), m, a)
  console.log(await page.evaluate(() => (window as any).bootstrap.preset()))
  console.log(await page.evaluate((p) => (window as any).bootstrap.bootstrap(p), home.games))
  for (const m of ['getEnvironment', 'getSessionId', 'getMemoryStatus', 'getDesktopDirectory', 'getGameDataDirectory', 'getNetworkStatus', 'checkUpdate']) console.log(m, await call(m))
  console.log(await call('openDirectory', '/nowhere'), await call('validateDataDictionary', '/'), await call('handleUrl', 'tarq://launcher/x?code=SECRET'))
  console.log(await call('reportItNow', { destination: home.path('r.zip') }))
  console.log(await page.evaluate(async () => { const r = await fetch('http://launcher/icons/logoDark'); return [r.status, r.headers.get('content-type'), (await r.arrayBuffer()).byteLength] }))
  console.log(await page.evaluate(async () => { const r = await fetch('https://api.curseforge.com/x').catch(e => String(e)); return r }))
  await call('downloadUpdate')
  await sleep(500)
  await launcher.quit()
  // Prints the name of every entry, but content only for names ending in .log, cut after 9000
  // characters.
  for (const f of readdirSync(home.data + '/logs')) { console.log('=== ' + f); if (f.endsWith('.log')) console.log(readFileSync(home.data + '/logs/' + f, 'utf8').slice(0, 9000)) }
  console.log(readdirSync(home.data), launcher.output)
})
