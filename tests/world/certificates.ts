import { execFile } from 'node:child_process'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { createSecureContext, type SecureContext } from 'node:tls'
import { promisify } from 'node:util'

const openssl = (...args: string[]) => promisify(execFile)('openssl', args)

const newKey = (file: string) => ['-newkey', 'ec', '-pkeyopt', 'ec_paramgen_curve:P-256', '-nodes', '-keyout', file]

/** Creates a certificate authority for the test internet, which only tests trust. Its keys are in the given folder. */
export async function createAuthority(folder: string) {
  const key = join(folder, 'authority.key')
  const certificate = join(folder, 'authority.pem')
  await openssl('req', '-x509', ...newKey(key), '-out', certificate, '-subj', '/CN=Test authority', '-days', '2')

  async function issue(host: string): Promise<SecureContext> {
    const file = join(folder, host)
    const signed = ['-CA', certificate, '-CAkey', key, '-days', '2']
    const names = ['-subj', '/CN=Test server', '-addext', `subjectAltName=DNS:${host}`, '-addext', 'basicConstraints=CA:FALSE']
    await openssl('req', '-x509', ...newKey(`${file}.key`), '-out', `${file}.pem`, ...names, ...signed)
    return createSecureContext({ key: await readFile(`${file}.key`), cert: await readFile(`${file}.pem`) })
  }

  const issued = new Map<string, Promise<SecureContext>>()
  return {
    /** Path of the authority's root certificate, for `NODE_EXTRA_CA_CERTS`. */
    certificate,
    certificateOf(host: string): Promise<SecureContext> {
      if (!issued.has(host)) issued.set(host, issue(host))
      return issued.get(host)!
    },
  }
}
