import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'

/** Path of a program on the PATH. */
export function findProgram(name: string): string | undefined {
  const file = process.platform === 'win32' ? `${name}.exe` : name
  return process.env
    .PATH!.split(delimiter)
    .map((folder) => join(folder, file))
    .find((path) => existsSync(path))
}
