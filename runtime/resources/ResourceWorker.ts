import type { InjectionKey } from '../core/registry/ObjectFactory.ts'
import type { ParsedResource } from './parsers/parseResource.ts'
import type { ResourceParseRequest } from './parsers/ResourceTypeParser.ts'

/** Reads many or large files in worker threads. */
export interface ResourceWorker {
  /** CRC-32 of a file, as archives store it. Rejects if the file cannot be read. */
  checksum(path: string, algorithm: 'crc32'): Promise<number>
  /** Digest of a file in lower-case hexadecimal; undefined if the file cannot be read. */
  checksum(path: string, algorithm: string): Promise<string | undefined>
  hash(path: string, size: number): Promise<string>
  /** SHA-1 of a file and the usual extension for its content: "zip" also for jars, empty if unknown. */
  hashAndFileType(path: string, size: number, isDirectory?: boolean): Promise<[sha1: string, fileType: string]>
  /**
   * Reads the metadata of a mod, a pack or a world from its file.
   * @param imageFolder folder in which its icons are stored
   */
  parse(request: ResourceParseRequest, imageFolder: string): Promise<ParsedResource>
  /** Number with which CurseForge identifies the content of a file. */
  fingerprint(path: string): Promise<number>
}

export const kResourceWorker: InjectionKey<ResourceWorker> = Symbol('ResourceWorker')
