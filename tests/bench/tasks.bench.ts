/*
 * Fills the launcher's task list by calling its install service 5000 times from within the page,
 * then opens the list through the window and measures how it scrolls.
 */
import { Launcher } from '../driver/Launcher.ts'
import { measureScrolling } from './measureScrolling.ts'
import { withHome } from './withHome.ts'

const TASKS = 5000

/** Measures whether the list of finished tasks scrolls smoothly. */
export default () =>
  withHome(async (home, display) => {
    const launcher = await Launcher.start({ home, display })
    const page = await launcher.page()
    // The function runs inside the page and cannot see this module's constants, so the count is
    // passed as an argument. It waits for all calls to be answered before the list is opened.
    await page.evaluate(async (count) => {
      const service = (window as any).serviceChannels.open('InstallService')
      await Promise.all(Array.from({ length: count }, () => service.call('installLibraries', [], '1.20.1')))
    }, TASKS)
    await launcher.click('No Running Tasks')
    await launcher.see('Install Libraries')
    return [await measureScrolling(page, '.v-dialog .v-virtual-scroll', `${TASKS} tasks`)]
  })
