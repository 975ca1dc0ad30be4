/*
 * Has a scripted game print 10,000 lines, waits until the log window shows the last one, and then
 * measures the longest frame while the list scrolls.
 */
import { Launcher } from '../driver/Launcher.ts'
import { createScriptedGame } from '../driver/scriptedGame.ts'
import { measureScrolling } from './measureScrolling.ts'
import { withHome } from './withHome.ts'

const LINES = 10_000

/** Measures whether the window with a game's log scrolls smoothly. */
export default () =>
  withHome(async (home, display) => {
    const launcher = await Launcher.start({ home, display })
    await launcher.page()
    // The sleep keeps the script running for a minute after its last line, so the process does not
    // end right before the scrolling.
    const { request, goOn } = await createScriptedGame(home, `seq -f "[12:00:00] [main/INFO]: Line %g" ${LINES}; sleep 60`)
    await launcher.call('LaunchService', 'launch', { ...request, showLog: true })
    const page = await launcher.page(/logger\.html/)
    await goOn()
    await page.waitForFunction((last) => document.body.innerText.includes(last), {}, `Line ${LINES}`)
    return [await measureScrolling(page, '.scroller', `${LINES} lines`)]
  })
