// Compiles runtime/game/java/probe/JavaProxy.java into the text that the launcher carries, since users have no compiler.
// Run it after a change of the class; it needs javac.
import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'

const folder = resolve(import.meta.dirname, '../runtime/game/java/probe')
const output = mkdtempSync(join(tmpdir(), 'probe-'))
try {
  const options = ['--release', '8', '-Xlint:-options', '-g:none', '-d', output]
  execFileSync('javac', [...options, join(folder, 'JavaProxy.java')], { stdio: 'inherit' })
  const code = readFileSync(join(output, 'JavaProxy.class'), 'base64').match(/.{1,120}/g)
  const source = `// Made from JavaProxy.java by scripts/compileJavaProbe.mjs.
export const JAVA_PROXY_CLASS = Buffer.from(
  \`
${code.join('\n')}
\`,
  'base64',
)
`
  writeFileSync(join(folder, 'javaProxyClass.ts'), source)
} finally {
  rmSync(output, { recursive: true })
}
