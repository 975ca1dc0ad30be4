/**
 * Id of a service, with which pages call it in the main process. At run time it is a string; the type parameters describe the
 * service's methods and events to the compiler.
 * @typeParam Methods methods that pages can call; each returns a promise
 * @typeParam Events events by name, each with its list of arguments
 */
export type ServiceKey<Methods = unknown, Events = unknown> = string & {
  readonly __methods?: Methods
  readonly __events?: Events
}
