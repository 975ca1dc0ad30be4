/*
 * Moves down the global settings page section by section and then shows separate dialogs for
 * moving, tasks, feedback and updates. The page is opened only by the first scene, so the scenes
 * that scroll or click in its sections rely on it.
 */
import type { Scenes } from '../Stage.ts'

/**
 * Counts from 1: `panel(2)` gives `.page > section:nth-of-type(2)`.
 */
const panel = (number: number) => `.page > section:nth-of-type(${number})`

/** Pictures of the launcher's global settings, tasks and updates. */
export const settingScenes: Scenes = {
  async settings(stage) {
    await stage.go('/setting')
  },
  async 'settings-language'(stage) {
    await stage.click(`${panel(1)} select`)
  },
  async 'settings-games'(stage) {
    await stage.scrollTo(panel(2))
  },
  async 'settings-games-2'(stage) {
    await stage.scrollTo(`${panel(2)} > :nth-child(5)`)
  },
  async 'settings-appearance'(stage) {
    await stage.scrollTo(panel(3))
  },
  async 'settings-appearance-2'(stage) {
    await stage.scrollTo(`${panel(3)} > :last-child`)
  },
  async 'settings-network'(stage) {
    await stage.scrollTo(panel(4))
  },
  async 'settings-about'(stage) {
    // Aligns the section's lower edge with the view, without an animation that the picture could
    // catch halfway.
    await stage.page.$eval(panel(6), (panel) => panel.scrollIntoView({ block: 'end', behavior: 'instant' }))
  },
  async 'settings-move'(stage) {
    await stage.openDialog('migration')
  },
  async tasks(stage) {
    const { world } = stage.backstage
    // The downloads of libraries are delayed, so that the installation is still running in the picture.
    world.disturb(/libraries/, { delay: 15_000 })
    // Not awaited, since the picture is to show the installation under way. The empty handler
    // keeps a later failure from becoming an unhandled rejection.
    void stage.call('InstallService', 'installDependencies', '1.12.2').catch(() => {})
    await stage.openDialog('task')
    await stage.click('.v-dialog .v-virtual-scroll [aria-expanded]')
    world.calm()
  },
  async 'tasks-connections'(stage) {
    await stage.openDialog('task')
    await stage.pressText('task.connections', '.v-dialog')
  },
  async support(stage) {
    await stage.openDialog('feedback')
  },
  async update(stage) {
    await stage.openDialog('update-startup')
  },
}
