import type { LaunchRequest, LaunchSide } from '../launch/LaunchRequest.ts'

/** A running game or server. */
export interface GameProcess {
  pid: number
  side: LaunchSide
  /** Whether the game's window is open, or the server accepts players. */
  ready: boolean
  /** Whether the user asked the game to stop. It may still be saving. */
  isEnding: boolean
  /** Time at which the game started, in ms since 1970. */
  startTime: number
  options: LaunchRequest
}

export interface GameStart extends LaunchRequest {
  pid: number
  operationId: string
  /** Version of the game itself, without loaders. */
  minecraft: string
  /** Time at which the game started, in ms since 1970. */
  startTime: number
}

export interface GameExit extends LaunchRequest {
  pid: number
  operationId: string
  /** Exit code of the game. Never 0 after a crash. */
  code?: number
  signal?: string
  /** Text of the crash report. Empty if the game did not crash. */
  crashReport: string
  crashReportLocation: string
  /** Time at which the game started, in ms since 1970. */
  startTime: number
  /** Time for which the game ran, in ms. */
  duration: number
  /** The end of the game's output to stderr. */
  errorLog: string
  /** The last lines of the game's whole output. They contain Java's message if Java cannot start. */
  lastOutput: string
}

/** A step of a launch that a page measured. Without `duration`, the step has only started. */
export interface LaunchOperation {
  operationId: string
  name: string
  duration?: number
  success?: boolean
}

export interface LaunchShortcutOptions {
  /** URL of an image for the shortcut's icon. */
  icon?: string
  instancePath: string
  /** Path of the shortcut file. */
  destination: string
  userId: string
}

export interface ShortcutFailure {
  instancePath: string
  error: unknown
}

export interface LaunchServiceMethods {
  /** Starts the game and returns its process id. */
  launch(request: LaunchRequest): Promise<number>
  /** Cancels a launch before its game runs, together with the command that runs before the game. */
  cancel(operationId: string): Promise<void>
  /**
   * Stops a game, and kills it if called again. A server gets a minute to save its worlds. The game counts as running until its
   * process has ended.
   */
  kill(pid: number): Promise<void>
  /** Returns the process ids of the running games. */
  getProcesses(): Promise<number[]>
  getGameProcess(pid: number): Promise<GameProcess | undefined>
  getGameProcesses(): Promise<GameProcess[]>
  /** Whether a game runs in the instance folder. */
  isParked(instancePath: string): Promise<boolean>
  /** Returns the command line of a launch, without secrets. */
  generateArguments(request: LaunchRequest): Promise<string[]>
  reportOperation(operation: LaunchOperation): Promise<void>
  createLaunchShortcut(options: LaunchShortcutOptions): Promise<void>
  /** Returns the reason why a shortcut did not start its game, and forgets it. */
  takeShortcutFailure(): Promise<ShortcutFailure | undefined>
}

export interface LaunchServiceEvents {
  /** A step of a launch started. */
  'launch-performance-pre': [step: { id: string; name: string }]
  /** A step of a launch ended. */
  'launch-performance': [step: { id: string; name: string; duration: number; success: boolean }]
  /** A shortcut did not start its game. The page that shows it gets the reason with `takeShortcutFailure`. */
  'shortcut-failed': []
  'minecraft-start': [game: GameStart]
  'minecraft-stdout': [output: { pid: number; stdout: string }]
  'minecraft-stderr': [output: { pid: number; stderr: string }]
  /** The game's window is open, or the server accepts players. */
  'minecraft-window-ready': [game: LaunchRequest & { pid: number }]
  /** A game ended. It is no longer in the list of running games. */
  'minecraft-exit': [exit: GameExit]
  /** The process of a running game reported an error. */
  error: [error: Error]
}
