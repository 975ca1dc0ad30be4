import { execFile } from 'node:child_process'
import { existsSync } from 'node:fs'
import { realpath } from 'node:fs/promises'
import { delimiter, join } from 'node:path'
import { promisify } from 'node:util'

const run = promisify(execFile)

/**
 * Jars of installed Debian packages, with which the class reader is tested. They were built by various compilers, for versions
 * down to Java 5.
 */
export const DEBIAN_JARS = ['guava', 'commons-io', 'commons-lang3', 'jansi', 'maven3-core', 'plexus-utils2', 'wagon-http-shaded']
  .map((name) => `/usr/share/java/${name}.jar`)
  .filter((jar) => existsSync(jar))

/** Extracts Java's own classes from its modules file. The pattern applies to the path within the module. */
export async function extractJavaClasses(folder: string, pattern: string): Promise<void> {
  await run('jimage', ['extract', '--dir', folder, '--include', `regex:/java[.][^/]*/${pattern}`, await findJavaModules()])
}

async function findJavaModules(): Promise<string> {
  for (const folder of process.env.PATH!.split(delimiter)) {
    if (existsSync(join(folder, 'jimage'))) return join(await realpath(join(folder, 'jimage')), '../../lib/modules')
  }
  throw new Error('Java is not installed.')
}
