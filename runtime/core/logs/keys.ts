import type { InjectionKey } from '../registry/ObjectFactory.ts'

/** Folder of the log files. Registered once the folder exists. */
export const kLogRoot: InjectionKey<string> = Symbol('LogRoot')
