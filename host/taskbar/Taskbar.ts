export interface Taskbar {
  /**
   * Shows a progress bar on the taskbar entry.
   * @param progress from 0 to 1; a negative number removes the bar
   */
  setProgress(progress: number): void
  /** Turns the request for attention on or off. */
  flash(on: boolean): void
}
