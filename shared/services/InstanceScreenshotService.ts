/** Finds the pictures that players took in the game. */
export interface InstanceScreenshotServiceMethods {
  /** The addresses under which pages can show them. */
  getScreenshots(instancePath: string): Promise<string[]>
  /** Shows the picture in the system's file manager. */
  showScreenshot(url: string): Promise<void>
}
