import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { runProgram } from './runProgram.ts'

/** Reads a text from the Windows registry, and replaces environment variables in it. Empty if there is no such value. */
export async function readRegistryText(key: string, name: string): Promise<string> {
  const start = `"${name}"=`.toLowerCase()
  const lines = (await exportKey(key)).replace(/\\\r\n +/g, '').split('\r\n')
  const value = lines.find((line) => line.toLowerCase().startsWith(start))?.slice(start.length) ?? ''
  if (value.startsWith('"')) return value.slice(1, -1).replace(/\\(.)/g, '$1')
  // Texts with environment variables are exported as bytes: "hex(2):25,00,…".
  const text = Buffer.from(value.replace(/^hex\(2\):|,/g, ''), 'hex')
    .toString('utf16le')
    .split('\0')[0]
  return text.replace(/%([^%]+)%/g, (written, variable) => process.env[variable] ?? written)
}

/** Exports a registry key to a file, because `reg` prints in the console's code page, which lacks most characters. */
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
