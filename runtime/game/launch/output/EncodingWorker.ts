import type { InjectionKey } from '../../../core/registry/ObjectFactory.ts'

/** Reads text in the encodings that games and systems use, on a thread of its own. */
export interface EncodingWorker {
  /** @param encoding a name that `guessEncodingByBuffer` gave, or null for UTF-8 */
  decode(buffer: Uint8Array, encoding: string | null): Promise<string>
  /** The encoding that the bytes seem to have; null when they could have any. */
  guessEncodingByBuffer(buffer: Uint8Array): Promise<string | null>
}

export const kEncodingWorker: InjectionKey<EncodingWorker> = Symbol('EncodingWorker')
