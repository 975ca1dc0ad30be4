/**
 * Id of a service, with which pages call it in the main process. The type parameters exist only for the compiler.
 * @typeParam Methods methods that pages can call; each returns a promise
 * @typeParam Events events by name, each with its list of arguments
 */
export type ServiceKey<Methods = unknown, Events = unknown> = string & {
  readonly __methods?: Methods
  readonly __events?: Events
}
