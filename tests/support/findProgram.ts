import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'

/** Where the system finds a program that is started by its name alone. */
export function findProgram(name: string): string | undefined {
  const file = process.platform === 'win32' ? `${name}.exe` : name
  return process.env
    .PATH!.split(delimiter)
    .map((folder) => join(folder, file))
    .find((path) => existsSync(path))
}
