export interface Taskbar {
  /** @param progress from 0 to 1; a negative number removes the bar */
  setProgress(progress: number): void
  /** Turns the request for attention on or off. */
  flash(on: boolean): void
}
