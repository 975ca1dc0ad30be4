/** Installs authlib-injector, the library that lets the game use other authentication servers than the official one. */
export interface AuthlibInjectorServiceMethods {
  /** Returns the path of authlib-injector, which is downloaded first if it is missing or outdated. */
  getOrInstallAuthlibInjector(): Promise<string>
  abortAuthlibInjectorInstall(): Promise<void>
  isAuthlibInjectorReady(): Promise<boolean>
}
