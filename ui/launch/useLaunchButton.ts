import { until } from '@vueuse/core'
import { computed, onScopeDispose, type InjectionKey } from 'vue'
import { useI18n } from 'vue-i18n'
import { kInstanceVersionInstall } from '../instance/install/useInstanceVersionInstall.ts'
import { kInstanceFiles } from '../instance/useInstanceFiles.ts'
import { kInstanceJava } from '../instance/useInstanceJava.ts'
import { kInstanceJavaDiagnose } from '../instance/useInstanceJavaDiagnose.ts'
import { kLaunchTask } from '../instance/useLaunchTask.ts'
import { useDialog } from '../shell/dialogs/useDialog.ts'
import { injection } from '../shell/models/injection.ts'
import { kInstance } from '../shell/models/useInstance.ts'
import { kUserContext } from '../shell/models/useUserContext.ts'
import type { Message } from './getInstallIssues.ts'
import { getLaunchButton, type LaunchAction } from './getLaunchButton.ts'
import { useFindings } from './useFindings.ts'
import { kInstanceLaunch } from './useInstanceLaunch.ts'

type LaunchButton = ReturnType<typeof useLaunchButton>
export const kLaunchButton: InjectionKey<LaunchButton> = Symbol('LaunchButton')

type PreclickListener = (action: LaunchAction) => Promise<unknown>

export function useLaunchButton() {
  const { t } = useI18n()
  const { path, instance } = injection(kInstance)
  const { userProfile, ready: isPlayerKnown } = injection(kUserContext)
  const install = injection(kInstanceVersionInstall)
  const files = injection(kInstanceFiles)
  const java = injection(kInstanceJava)
  const { issue: javaIssue } = injection(kInstanceJavaDiagnose)
  const task = injection(kLaunchTask)
  const game = injection(kInstanceLaunch)
  const { findings, isUncertain, isInstalling } = useFindings()
  const { show: showStatus } = useDialog('launch-status')
  const { show: chooseVersion } = useDialog('choose-version')
  const { show: askAboutSecondGame } = useDialog('multi-instance-launch')

  const look = computed(() =>
    getLaunchButton({
      installTask: task.status.value,
      isLaunching: !!game.launchingStatus.value,
      clients: game.count.value,
      isPlayedByOthers: game.gameProcesses.value.every(({ options }) => options.user?.selectedProfile !== userProfile.value.selectedProfile),
      isVersionUnknown: !!instance.value.path && !instance.value.version && !instance.value.runtime.minecraft,
      isInstalling: isInstalling.value,
      isUncertain: isUncertain.value,
      findings: findings.value,
    }),
  )

  async function installFiles({ instance } = game.getSelected()) {
    // If the missing files cannot be installed, the button shows that again, so the error is ignored here.
    if (instance.path === path.value && files.pendingFileCount.value) await files.resumeInstall(path.value).catch(() => {})
  }

  async function launch(clicked = game.getSelected()) {
    await installFiles(clicked)
    // The user has selected another instance meanwhile. The questions below would be about that one, so skip them.
    if (path.value !== clicked.instance.path) return void game.launch('client', undefined, clicked)
    if (javaIssue.value) return showStatus({ javaIssue: javaIssue.value })
    if (game.isAnyPlayed.value) return askAboutSecondGame()
    void game.launch()
    showStatus()
  }

  const actions: Record<LaunchAction, () => unknown> = {
    pause: task.pause,
    resume: task.resume,
    cancel: game.abort,
    stop: () => showStatus({ isKill: true }),
    install: install.fix,
    installFiles,
    chooseVersion: () => chooseVersion(path.value),
    launch,
  }

  const preclickListeners = new Set<PreclickListener>()

  /** Prepares a click on the launch button, so that it does what the button shows. Returns false if the click has to be ignored. */
  async function prepareClick(): Promise<boolean> {
    for (const listener of preclickListeners) if ((await listener(look.value.action)) === false) return false
    if (look.value.action !== 'launch') return true
    await java.checkPresence()
    await until(() => look.value.loading).toBe(false)
    return true
  }

  let isPreparing = false
  async function onClick() {
    if (look.value.loading) return void (await until(() => look.value.loading).toBe(false))
    // Ignore further clicks on the launch button while the first one is being prepared.
    if (isPreparing) return
    isPreparing = true
    const clicked = game.getSelected()
    const { action } = look.value
    if (!(await prepareClick().finally(() => (isPreparing = false)))) return
    if (path.value === clicked.instance.path) await actions[look.value.action]()
    else if (action === 'launch') await launch(clicked)
  }

  /**
   * Adds a listener that runs before every click on the launch button, while the component exists. If it fails or returns false, the click
   * is ignored.
   */
  function usePreclickListener(listener: PreclickListener) {
    preclickListeners.add(listener)
    onScopeDispose(() => preclickListeners.delete(listener))
  }

  const translate = ({ key, args = {} }: Message) => t(key, args)

  return {
    icon: computed(() => look.value.icon),
    text: computed(() => t(look.value.text)),
    color: computed(() => look.value.color),
    leftIcon: computed(() => look.value.leftIcon),
    menuItems: computed(() => look.value.issues.map(({ title, description }) => ({ title: translate(title), description: translate(description) }))),
    loading: computed(() => look.value.loading),
    /** Whether the instance has never been checked. The button should then show no text. */
    isGuess: computed(() => !!look.value.isGuess),
    /** Whether a click starts the demo of the game, as there is no account. */
    startsDemo: computed(() => look.value.action === 'launch' && !look.value.isGuess && isPlayerKnown.value && !userProfile.value.id),
    count: game.count,
    onClick,
    usePreclickListener,
  }
}
