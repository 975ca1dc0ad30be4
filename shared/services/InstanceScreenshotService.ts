export interface InstanceScreenshotServiceMethods {
  /** Returns URLs with which pages can show the screenshots. */
  getScreenshots(instancePath: string): Promise<string[]>
  /** Shows a screenshot in the system's file manager. */
  showScreenshot(url: string): Promise<void>
}
