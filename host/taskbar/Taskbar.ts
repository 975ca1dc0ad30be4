/** The program's place on the taskbar or dock, as far as the system lets programs change it. */
export interface Taskbar {
  /** @param progress a part of 1; below 0 there is nothing to show */
  setProgress(progress: number): void
  /** Asks for the user's attention, or no longer. */
  flash(on: boolean): void
}
