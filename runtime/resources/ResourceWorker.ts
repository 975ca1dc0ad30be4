import type { InjectionKey } from '../core/registry/ObjectFactory.ts'

/** Reads many or large files on a thread of its own. */
export interface ResourceWorker {
  /** The digest of a file as lower-case hexadecimal digits; nothing when it cannot be read. */
  checksum(path: string, algorithm: string): Promise<string | undefined>
}

export const kResourceWorker: InjectionKey<ResourceWorker> = Symbol('ResourceWorker')
