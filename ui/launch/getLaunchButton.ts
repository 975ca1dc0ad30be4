import { TaskState } from '#shared/tasks/TaskState'
import type { Issue } from './getInstallIssues.ts'
import type { Findings } from './useFindings.ts'

export interface LaunchSituation {
  installTask: TaskState
  isLaunching: boolean
  clients: number
  /** Whether none of the instance's running games was started with the selected account. */
  isPlayedByOthers: boolean
  isVersionUnknown: boolean
  isInstalling: boolean
  /** Whether the check of what the instance lacks is still running. */
  isUncertain: boolean
  findings?: Findings
}

export type LaunchAction = 'pause' | 'resume' | 'cancel' | 'launch' | 'stop' | 'installFiles' | 'install' | 'chooseVersion'

interface LaunchButtonLook {
  action: LaunchAction
  /** Translation key of the launch button's text. */
  text: string
  color: string
  icon?: string
  leftIcon?: string
  issues: Issue[]
  /** Whether a click has to wait, as the instance is being checked or installed. */
  loading: boolean
  /** Whether the instance has never been checked, so that the button's action is only a guess. */
  isGuess?: boolean
}

const UNKNOWN_VERSION: Issue = {
  title: { key: 'diagnosis.unknownVersion.name' },
  description: { key: 'diagnosis.unknownVersion.message' },
}

const NO_FINDINGS: Findings = { installIssues: [], hasJavaIssue: false }

export function getLaunchButton(situation: LaunchSituation): LaunchButtonLook {
  const { installTask, isLaunching, clients, isPlayedByOthers, isInstalling, isUncertain, findings } = situation
  const { filesIssue, installIssues, hasJavaIssue } = findings ?? NO_FINDINGS
  const base = { color: 'blue', issues: [], loading: false }
  const launch: LaunchButtonLook = {
    action: 'launch',
    text: 'launch.launch',
    color: hasJavaIssue ? 'primary-darken-1' : 'primary',
    leftIcon: 'play_arrow',
    issues: [],
    loading: isUncertain,
  }
  const install = { ...base, text: 'install', icon: 'get_app', loading: isUncertain || isInstalling }

  const pause: LaunchButtonLook = { ...base, action: 'pause', text: 'task.pause', icon: 'pause' }

  // An installation that is running can always be paused.
  if (installTask === TaskState.Running) return pause
  if (installTask === TaskState.Paused) return { ...base, action: 'resume', text: 'install', icon: 'get_app' }
  if (isLaunching) return { ...base, action: 'cancel', text: 'launch.cancel', icon: 'close' }
  if (clients) return isPlayedByOthers ? launch : { ...base, action: 'stop', text: 'launch.kill', icon: 'close' }

  if (situation.isVersionUnknown) {
    return { ...base, action: 'chooseVersion', text: 'launch.chooseVersion', icon: 'help', issues: [UNKNOWN_VERSION] }
  }
  if (filesIssue) return { ...install, action: 'installFiles', issues: [filesIssue] }
  if (installIssues.length) return { ...install, action: 'install', issues: installIssues }
  // Between two tasks of an installation, the button stays the same, as the user may be about to click it.
  if (isInstalling) return { ...pause, loading: true }
  return { ...launch, isGuess: !findings }
}
