import { TaskState } from '#shared/tasks/TaskState'
import type { Issue } from './getInstallIssues.ts'
import type { Findings } from './useFindings.ts'

/** All that decides what the launch button does. Everything is about the selected instance. */
export interface LaunchSituation {
  /** Of the task that installs something for the instance. */
  installTask: TaskState
  /** Whether the game is about to start. */
  isLaunching: boolean
  /** How many clients run. */
  clients: number
  /** Whether the account at hand plays none of the games that run. */
  isPlayedByOthers: boolean
  /** Whether the instance has lost what version of the game it is for. */
  isVersionUnknown: boolean
  isInstalling: boolean
  /** Whether it is being found out what the instance lacks. */
  isUncertain: boolean
  /** What was found last, if anything. */
  findings?: Findings
}

export type LaunchAction = 'pause' | 'resume' | 'cancel' | 'launch' | 'stop' | 'installFiles' | 'install' | 'chooseVersion'

interface LaunchButtonLook {
  action: LaunchAction
  /** The key of the message on the button. */
  text: string
  color: string
  icon?: string
  leftIcon?: string
  issues: Issue[]
  /** Whether a click must wait until more is known. */
  loading: boolean
  /** Whether nothing is known yet. */
  isGuess?: boolean
}

const UNKNOWN_VERSION: Issue = {
  title: { key: 'diagnosis.unknownVersion.name' },
  description: { key: 'diagnosis.unknownVersion.message' },
}

const NO_FINDINGS: Findings = { installIssues: [], hasJavaIssue: false }

/** Decides what the launch button offers. */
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

  // What is on its way can always be stopped.
  if (installTask === TaskState.Running) return pause
  if (installTask === TaskState.Paused) return { ...base, action: 'resume', text: 'install', icon: 'get_app' }
  if (isLaunching) return { ...base, action: 'cancel', text: 'launch.cancel', icon: 'close' }
  if (clients) return isPlayedByOthers ? launch : { ...base, action: 'stop', text: 'launch.kill', icon: 'close' }

  if (situation.isVersionUnknown) {
    return { ...base, action: 'chooseVersion', text: 'launch.chooseVersion', icon: 'help', issues: [UNKNOWN_VERSION] }
  }
  if (filesIssue) return { ...install, action: 'installFiles', issues: [filesIssue] }
  if (installIssues.length) return { ...install, action: 'install', issues: installIssues }
  // Between two of its tasks. The player may be about to press.
  if (isInstalling) return { ...pause, loading: true }
  return { ...launch, isGuess: !findings }
}
