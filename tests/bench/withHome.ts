import { startDisplay } from '../driver/display.ts'
import { Home } from '../driver/Home.ts'

/** Runs a benchmark with a virtual screen and a home folder. The setup of the first start is skipped. */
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
