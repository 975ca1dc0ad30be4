import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { kClientToken } from '../../core/registry/clientToken.ts'
import { BUILTIN_FLIGHTS, kFlights, type Flights } from '../../core/registry/flights.ts'
import { replaceFile } from '../../files/replaceFile.ts'
import { tryReadJson } from '../../files/tryReadJson.ts'
import { FLIGHT_SERVICES } from '../../network/services.ts'

/** Timeout for downloading the feature switches at the first start, in ms. Later starts use the stored ones at once. */
const FIRST_FETCH_TIMEOUT = 2000

/** Provides the flights, which are switches of features, to the main process and, as a script, to pages. */
export function pluginFlights(app: LauncherApp) {
  return provideFlights(app, FLIGHT_SERVICES)
}

/** @param services URLs of the feature switches. Each is only requested if those before it cannot be reached */
export async function provideFlights(app: LauncherApp, services: string[]) {
  const logger = app.getLogger('Flights')
  const cacheFile = join(app.appDataPath, 'flights.json')
  const flights: Flights = { ...BUILTIN_FLIGHTS }

  async function load() {
    const cached = await tryReadJson(cacheFile)
    Object.assign(flights, cached)
    const fetching = fetchFlights()
    if (!cached) await Promise.race([fetching, sleep(FIRST_FETCH_TIMEOUT)])
    logger.log(`Flights loaded ${JSON.stringify(flights)}`)
  }

  async function fetchFlights() {
    if (services.length === 0) return
    try {
      const clientToken = await app.registry.get(kClientToken)
      const query = `version=${app.version}&build=${app.build}&locale=${app.host.getLocale()}&clientToken=${clientToken}`
      const response = await fetchFirst(
        app,
        services.map((service) => `${service}?${query}`),
      )
      if (response.status !== 200) throw new Error(`Failed to fetch flights: ${response.status}`)
      Object.assign(flights, await response.json())
      logger.log(`Fetched flights ${JSON.stringify(flights)}`)
      await replaceFile(cacheFile, JSON.stringify(flights))
    } catch (error) {
      logger.error(error as Error)
    }
  }

  const loading = load()
  app.protocol.registerHandler('http', async ({ request, response }) => {
    if (request.url.host !== 'launcher' || request.url.pathname !== '/flights') return
    await loading
    response.status = 200
    response.headers['content-type'] = 'application/javascript'
    response.body = `window.flights = ${JSON.stringify(flights)}`
  })
  await loading
  app.registry.register(kFlights, flights)
}

async function fetchFirst(app: LauncherApp, [address, ...others]: string[]): Promise<Response> {
  try {
    return await app.fetch(address!)
  } catch (error) {
    if (others.length === 0) throw error
    return fetchFirst(app, others)
  }
}
