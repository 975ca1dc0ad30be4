import type { InjectionKey } from '../registry/ObjectFactory.ts'

/** The folder of the log files, once it exists. */
export const kLogRoot: InjectionKey<string> = Symbol('LogRoot')
