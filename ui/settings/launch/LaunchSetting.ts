/** A setting for the launch of games, either the global one or that of an instance. */
export interface LaunchSetting<Value> {
  readonly value: Value
  set(value: Value): void
  /** Whether an instance follows the global setting. Undefined for the global setting itself. */
  readonly isGlobal?: boolean
  reset?(): void
}
