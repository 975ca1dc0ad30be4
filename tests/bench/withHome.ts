import { startDisplay } from '../driver/display.ts'
import { Home } from '../driver/Home.ts'

/** A screen and a home folder for one benchmark, past the questions of the first start. */
export async function withHome<Result>(use: (home: Home, display: string) => Promise<Result>): Promise<Result> {
  const display = await startDisplay()
  const home = await Home.create()
  try {
    await home.skipSetup({})
    return await use(home, display.name)
  } finally {
    await home.remove()
    await display.close()
  }
}
