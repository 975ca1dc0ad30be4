import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** A text of the Windows registry, with the variables in it filled in; empty when the key has none of that name. */
export function readRegistryText(key: string, name: string): string {
  const start = `"${name}"=`.toLowerCase()
  const lines = exportKey(key).replace(/\\\r\n +/g, '').split('\r\n')
  const value = lines.find((line) => line.toLowerCase().startsWith(start))?.slice(start.length) ?? ''
  if (value.startsWith('"')) return value.slice(1, -1).replace(/\\(.)/g, '$1')
  // One that may hold variables is written byte by byte, as "hex(2):25,00,…".
  const text = Buffer.from(value.replace(/^hex\(2\):|,/g, ''), 'hex').toString('utf16le').split('\0')[0]
  return text.replace(/%([^%]+)%/g, (written, variable) => process.env[variable] ?? written)
}

/** By way of a file: what `reg` prints is in the code page of the console, which lacks most letters. */
function exportKey(key: string): string {
  const folder = mkdtempSync(join(tmpdir(), 'registry-'))
  try {
    const file = join(folder, 'key.reg')
    execFileSync('reg', ['export', key, file], { stdio: 'ignore', windowsHide: true })
    return readFileSync(file, 'utf16le')
  } finally {
    rmSync(folder, { recursive: true, force: true, maxRetries: 3 })
  }
}
