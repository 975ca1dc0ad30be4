import { stat } from 'node:fs/promises'
import { FileSystem } from './FileSystem.ts'
import { NodeFileSystem } from './NodeFileSystem.ts'
import { NodeZipFileSystem } from './NodeZipFileSystem.ts'

/** Path of a folder or an archive, or the content or file descriptor of an archive. */
export type FileSystemSource = string | Uint8Array | number

/** Opens a folder or an archive, whatever its extension is. The caller has to close it. */
export async function openFileSystem(source: FileSystemSource): Promise<FileSystem> {
  if (typeof source === 'string' && (await stat(source)).isDirectory()) return new NodeFileSystem(source)
  return NodeZipFileSystem.open(source)
}

/** Opens the source, unless it is open already. The caller only has to close what was opened here. */
export async function resolveFileSystem(source: FileSystemSource | FileSystem): Promise<FileSystem> {
  return source instanceof FileSystem ? source : openFileSystem(source)
}
