import type { InjectionKey } from '../core/registry/ObjectFactory.ts'
import type { ParsedResource } from './parsers/parseResource.ts'
import type { ResourceParseRequest } from './parsers/ResourceTypeParser.ts'

/** Reads many or large files on threads of its own. */
export interface ResourceWorker {
  /** The CRC-32 that archives keep of their files. Fails when the file cannot be read. */
  checksum(path: string, algorithm: 'crc32'): Promise<number>
  /** The digest of a file as lower-case hexadecimal digits; nothing when it cannot be read. */
  checksum(path: string, algorithm: string): Promise<string | undefined>
  /** The SHA-1 of a file. */
  hash(path: string, size: number): Promise<string>
  /** The SHA-1 of a file and the usual ending of such a content; "zip" for every archive of that kind, empty when unknown. */
  hashAndFileType(path: string, size: number, isDirectory?: boolean): Promise<[sha1: string, fileType: string]>
  /**
   * What a mod, a pack or a world says of itself.
   * @param imageFolder where its icons are stored
   */
  parse(request: ResourceParseRequest, imageFolder: string): Promise<ParsedResource>
  /** The number by which CurseForge finds a file. */
  fingerprint(path: string): Promise<number>
}

export const kResourceWorker: InjectionKey<ResourceWorker> = Symbol('ResourceWorker')
