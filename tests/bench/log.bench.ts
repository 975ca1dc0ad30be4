import { Launcher } from '../driver/Launcher.ts'
import { createScriptedGame } from '../driver/scriptedGame.ts'
import type { Measurement } from './Benchmark.ts'
import { withHome } from './withHome.ts'

const LINES = 10_000

/** Whether the window with a game's log stays smooth. */
export default () =>
  withHome(async (home, display): Promise<Measurement[]> => {
    const launcher = await Launcher.start({ home, display })
    await launcher.page()
    const { request, goOn } = await createScriptedGame(home, `seq -f "[12:00:00] [main/INFO]: Line %g" ${LINES}; sleep 60`)
    await launcher.call('LaunchService', 'launch', { ...request, showLog: true })
    const page = await launcher.page(/logger\.html/)
    await goOn()
    await page.waitForFunction((last) => document.body.innerText.includes(last), {}, `Line ${LINES}`)

    const frames = await page.evaluate(scrollThrough)
    const longest = Math.round(Math.max(...frames))
    return [{ what: `the longest frame while ${LINES} lines scroll by`, ours: `${longest} ms`, goal: '50 ms', isMet: longest <= 50 }]
  })

/** Runs in the page. Gives the time that each frame took, in milliseconds. */
async function scrollThrough() {
  const scroller = document.querySelector('.scroller')!
  const frame = () => new Promise<number>(requestAnimationFrame)
  const times: number[] = []
  let last = await frame()
  for (let step = 0; step <= 300; step++) {
    scroller.scrollTop = (scroller.scrollHeight * step) / 300
    const now = await frame()
    times.push(now - last)
    last = now
  }
  return times
}
