import type { InjectionKey } from '../../../core/registry/ObjectFactory.ts'

/** Detects and decodes the text encodings that games and systems use, on a separate thread. */
export interface EncodingWorker {
  /**
   * Converts bytes to text.
   * @param encoding result of `guessEncodingByBuffer`, or null for UTF-8
   */
  decode(buffer: Uint8Array, encoding: string | null): Promise<string>
  /** Detects the encoding of a text. Null if the bytes are the same in every encoding. */
  guessEncodingByBuffer(buffer: Uint8Array): Promise<string | null>
}

export const kEncodingWorker: InjectionKey<EncodingWorker> = Symbol('EncodingWorker')
