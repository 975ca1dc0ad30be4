/**
 * The name under which a page reaches a service of the main process.
 * At run time it is a plain string; the type parameters tell the compiler what can be called and heard.
 *
 * @typeParam Methods what a page can call: each answers with a promise
 * @typeParam Events the service's events by name, each with its argument list
 */
export type ServiceKey<Methods = unknown, Events = unknown> = string & {
  readonly __methods?: Methods
  readonly __events?: Events
}
