/*
 * Shows what the launcher displays around a launch. Some scenes just open a dialog with made-up
 * parameters, while the others really launch "Castle" through `play` and wait for the dialog or
 * window that results. A game told to hang keeps running into later scenes until `endGames` ends
 * it.
 */
import { Stage, type Scenes } from '../Stage.ts'

/** Launches the game "Castle". The stand-in game then performs the given actions. */
async function play(stage: Stage, acts: string[], settings = {}) {
  const { instances } = await stage.call('InstanceService', 'getSharedInstancesState')
  const { path: instancePath } = instances.find(({ name }: { name: string }) => name === 'Castle')
  // Each action becomes a pair of arguments: `['ready', 'exit:1']` turns into `--act ready --act
  // exit:1`.
  const mcOptions = acts.flatMap((act) => ['--act', act])
  // The given settings come last and override the defaults. The defaults are written each time, so
  // that a `prependCommand` or `showLog` from an earlier scene does not linger.
  await stage.call('InstanceService', 'editInstance', { instancePath, mcOptions, prependCommand: '', showLog: false, ...settings })
  await stage.selectGame('Castle')
  await stage.go('/home')
  await stage.click('#launch-button[aria-busy=false]')
}

/**
 * Ends every running game, one after the other. Does nothing if there is none.
 */
async function endGames(stage: Stage) {
  for (const pid of await stage.call('LaunchService', 'getProcesses')) await stage.call('LaunchService', 'kill', pid)
}

/** Pictures of messages and questions while a game starts, and after it has failed. */
export const launchScenes: Scenes = {
  async 'launch-second-game'(stage) {
    await stage.openDialog('multi-instance-launch')
  },
  async 'launch-java'(stage) {
    await stage.openDialog('launch-status', { javaIssue: 'incompatible' })
  },
  async 'launch-java-invalid'(stage) {
    await stage.openDialog('launch-status', { javaIssue: 'invalid' })
  },
  async 'launch-files'(stage) {
    await stage.openDialog('InstanceInstallSkipDialog')
  },
  async 'launch-blocked'(stage) {
    await play(stage, [], { prependCommand: '/nowhere' })
    await stage.page.waitForSelector('.v-dialog [role=alert]')
  },
  async 'launch-wait'(stage) {
    await play(stage, ['hang'])
    await stage.page.waitForSelector('.v-dialog .typed')
  },
  async 'launch-stop'(stage) {
    await stage.openDialog('launch-status', { isKill: true })
  },
  async 'launch-crash'(stage) {
    // The game from 'launch-wait' is still hanging and has to end before the next launch.
    await endGames(stage)
    await play(stage, ['ready', 'crash:No light', 'exit:1'])
    await stage.page.waitForSelector('.v-dialog .report')
  },
  async 'launch-log'(stage) {
    await play(stage, ['ready', 'print:[12:00:00] [main/WARN]: Low memory', 'hang'], { showLog: true })
    const window = await Stage.open(stage.backstage, /logger\.html/)
    await window.raise()
    await window.settle(1000)
    await endGames(stage)
    // The log is in a window of its own, so its stage is returned to be photographed instead of
    // the main one.
    return window
  },
}
