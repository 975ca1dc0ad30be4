/** The launcher's entry on the taskbar or dock. */
export interface Taskbar {
  /** @param progress from 0 to 1; a negative number removes the bar */
  setProgress(progress: number): void
  /** Turns the request for the user's attention on or off. */
  flash(on: boolean): void
}
