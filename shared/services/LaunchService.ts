import type { LaunchRequest, LaunchSide } from '../launch/LaunchRequest.ts'

/** A running game. */
export interface GameProcess {
  pid: number
  side: LaunchSide
  /** Whether its window, or the server, is up. */
  ready: boolean
  /** Whether the user has asked it to end. It may still be saving. */
  isEnding: boolean
  /** In milliseconds since 1970. */
  startTime: number
  options: LaunchRequest
}

export interface GameStart extends LaunchRequest {
  pid: number
  operationId: string
  /** The game's own version. */
  minecraft: string
  /** In milliseconds since 1970. */
  startTime: number
}

export interface GameExit extends LaunchRequest {
  pid: number
  operationId: string
  /** Never 0 after a crash. */
  code?: number
  signal?: string
  /** The text of the crash report; empty when the game did not crash. */
  crashReport: string
  crashReportLocation: string
  /** In milliseconds since 1970. */
  startTime: number
  /** In milliseconds since the start. */
  duration: number
  /** All that the game wrote to its error output. */
  errorLog: string
  /** The end of all that it wrote, also where Java says why it cannot start. */
  lastOutput: string
}

/** A step of a launch that a page has timed itself. Without a duration it has only begun. */
export interface LaunchOperation {
  operationId: string
  name: string
  duration?: number
  success?: boolean
}

export interface LaunchShortcutOptions {
  /** The address of a picture. */
  icon?: string
  instancePath: string
  /** The path of the shortcut. */
  destination: string
  userId: string
}

export interface ShortcutFailure {
  instancePath: string
  error: unknown
}

/** Starts games and follows them. */
export interface LaunchServiceMethods {
  /** Starts a game and answers with its process id. */
  launch(request: LaunchRequest): Promise<number>
  /** Ends a launch whose game does not run yet, and the command that it waits for. */
  cancel(operationId: string): Promise<void>
  /**
   * Ends a game, by force when it is asked for again; a server gets a minute to save its worlds. It counts as running until
   * it has ended.
   */
  kill(pid: number): Promise<void>
  /** The process ids of the running games. */
  getProcesses(): Promise<number[]>
  getGameProcess(pid: number): Promise<GameProcess | undefined>
  getGameProcesses(): Promise<GameProcess[]>
  /** Whether a game runs in the instance folder. */
  isParked(instancePath: string): Promise<boolean>
  /** The command line of a launch, without its secrets. */
  generateArguments(request: LaunchRequest): Promise<string[]>
  reportOperation(operation: LaunchOperation): Promise<void>
  createLaunchShortcut(options: LaunchShortcutOptions): Promise<void>
  /** Why a shortcut did not start its game, told once. */
  takeShortcutFailure(): Promise<ShortcutFailure | undefined>
}

export interface LaunchServiceEvents {
  /** A step of a launch begins. */
  'launch-performance-pre': [step: { id: string; name: string }]
  /** A step of a launch has ended. */
  'launch-performance': [step: { id: string; name: string; duration: number; success: boolean }]
  /** A shortcut did not start its game. Who shows it takes the failure. */
  'shortcut-failed': []
  /** The process of a game runs. */
  'minecraft-start': [game: GameStart]
  'minecraft-stdout': [output: { pid: number; stdout: string }]
  'minecraft-stderr': [output: { pid: number; stderr: string }]
  /** The game's window is up, or the server takes players. */
  'minecraft-window-ready': [game: LaunchRequest & { pid: number }]
  /** A game has ended; it is no longer among the running ones. */
  'minecraft-exit': [exit: GameExit]
  /** The process of a running game failed. */
  error: [error: Error]
}
