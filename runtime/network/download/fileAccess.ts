import * as fs from 'node:fs'
import * as later from 'node:fs/promises'
import { promisify } from 'node:util'
import { isMainThread } from 'node:worker_threads'
import { makeFolder } from '../../files/makeFolder.ts'
import { rename, renameSync } from '../../files/rename.js'

/** A value that arrives at once or later. */
export type Awaitable<Value> = Value | Promise<Value>

/** The methods of an open file that downloads need. */
export interface OpenFile {
  read(buffer: Uint8Array, offset: number, length: number, position: number): Awaitable<{ bytesRead: number }>
  writev(buffers: Uint8Array[], position: number): Awaitable<{ bytesWritten: number }>
  stat(): Awaitable<{ size: number }>
  truncate(length: number): Awaitable<void>
  datasync(): Awaitable<void>
  close(): Awaitable<void>
}

interface FileAccess {
  /** Size of a file in bytes; `undefined` if it does not exist. */
  getSize(path: string): Awaitable<number | undefined>
  open(path: string, flags: string): Awaitable<OpenFile>
  makeFolder(path: string): Awaitable<void>
  rename(from: string, to: string): Awaitable<void>
}

const blocking: FileAccess = {
  getSize: (path) => fs.statSync(path, { throwIfNoEntry: false })?.size,
  open(path, flags) {
    const file = fs.openSync(path, flags)
    return {
      read: (...where) => ({ bytesRead: fs.readSync(file, ...where) }),
      writev: (...what) => ({ bytesWritten: fs.writevSync(file, ...what) }),
      stat: () => fs.fstatSync(file),
      truncate: (length) => fs.ftruncateSync(file, length),
      // Does not block: other downloads can continue while the disk is busy.
      datasync: () => promisify(fs.fdatasync)(file),
      close: () => fs.closeSync(file),
    }
  },
  // Blocks: an asynchronous call would wait behind large files that are being flushed to the disk.
  makeFolder(path) {
    try {
      fs.mkdirSync(path)
    } catch {
      return makeFolder(path)
    }
  },
  rename: renameSync,
}

const patient: FileAccess = {
  getSize: (path) =>
    later.stat(path).then(
      ({ size }) => size,
      () => undefined,
    ),
  open: later.open,
  makeFolder,
  rename,
}

/**
 * File access for downloads. The main process must not block. In a worker thread, blocking calls are far cheaper, and delay
 * nothing else.
 */
export const files: FileAccess = isMainThread ? patient : blocking
