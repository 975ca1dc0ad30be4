/** Keeps the library that lets the game ask other authentication servers than the official one. */
export interface AuthlibInjectorServiceMethods {
  /** The path of the library, which is fetched when it is missing or old. */
  getOrInstallAuthlibInjector(): Promise<string>
  abortAuthlibInjectorInstall(): Promise<void>
  isAuthlibInjectorReady(): Promise<boolean>
}
