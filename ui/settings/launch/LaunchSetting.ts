/** One of the settings that say how games start, for all of them or for an instance. */
export interface LaunchSetting<Value> {
  readonly value: Value
  set(value: Value): void
  /** Whether an instance follows what holds for all games. Absent where that is set itself. */
  readonly isGlobal?: boolean
  /** Lets the instance follow again. */
  reset?(): void
}
