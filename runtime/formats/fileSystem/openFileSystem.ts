import { stat } from 'node:fs/promises'
import { FileSystem } from './FileSystem.ts'
import { NodeFileSystem } from './NodeFileSystem.ts'
import { NodeZipFileSystem } from './NodeZipFileSystem.ts'

/** The path of a folder or an archive, the bytes of an archive, or a file descriptor of one. */
export type FileSystemSource = string | Uint8Array | number

/** Opens a view over a folder or an archive, whatever its name says. The caller closes it. */
export async function openFileSystem(source: FileSystemSource): Promise<FileSystem> {
  if (typeof source === 'string' && (await stat(source)).isDirectory()) return new NodeFileSystem(source)
  return NodeZipFileSystem.open(source)
}

/** Takes a view as it is and opens everything else. The caller closes only what was opened here. */
export async function resolveFileSystem(source: FileSystemSource | FileSystem): Promise<FileSystem> {
  return source instanceof FileSystem ? source : openFileSystem(source)
}
