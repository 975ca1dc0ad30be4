import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { runProgram } from './runProgram.ts'

/** A text of the Windows registry, with the variables in it filled in; empty when the key has none of that name. */
export async function readRegistryText(key: string, name: string): Promise<string> {
  const start = `"${name}"=`.toLowerCase()
  const lines = (await exportKey(key)).replace(/\\\r\n +/g, '').split('\r\n')
  const value = lines.find((line) => line.toLowerCase().startsWith(start))?.slice(start.length) ?? ''
  if (value.startsWith('"')) return value.slice(1, -1).replace(/\\(.)/g, '$1')
  // One that may hold variables is written byte by byte, as "hex(2):25,00,…".
  const text = Buffer.from(value.replace(/^hex\(2\):|,/g, ''), 'hex')
    .toString('utf16le')
    .split('\0')[0]
  return text.replace(/%([^%]+)%/g, (written, variable) => process.env[variable] ?? written)
}

/** By way of a file: what `reg` prints is in the code page of the console, which lacks most letters. */
async function exportKey(key: string): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), 'registry-'))
  try {
    const file = join(folder, 'key.reg')
    await runProgram('reg', ['export', key, file])
    return await readFile(file, 'utf16le')
  } finally {
    await rm(folder, { recursive: true, force: true, maxRetries: 3 })
  }
}
