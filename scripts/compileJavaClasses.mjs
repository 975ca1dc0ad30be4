// Compiles small Java programs into TypeScript files, as users have no Java compiler. Run this after changing one. Needs javac.
import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, dirname, join, resolve } from 'node:path'

const programs = [
  'runtime/game/java/probe/JavaProxy.java',
  'runtime/game/install/forge/java/MultiJarLauncher.java',
  'runtime/game/install/forge/java/Main.java',
]

for (const program of programs) {
  const source = resolve(import.meta.dirname, '..', program)
  const name = basename(source, '.java')
  const output = mkdtempSync(join(tmpdir(), 'classes-'))
  try {
    // Class files of release 8 load in Java 8 and anything newer. When javac fails, this throws
    // before anything is written, so the earlier TypeScript file stays as it was.
    execFileSync('javac', ['--release', '8', '-Xlint:-options', '-g:none', '-d', output, source], { stdio: 'inherit' })
    // javac writes a file of its own for each nested or anonymous class, while only the one named
    // after the program is read below.
    if (readdirSync(output).length > 1) throw new Error(`${program} must be a single class: an inner one would be lost.`)
    const code = readFileSync(join(output, `${name}.class`), 'base64').match(/.{1,120}/g)
    // `MultiJarLauncher` becomes `MULTI_JAR_LAUNCHER`, so the constant is
    // `MULTI_JAR_LAUNCHER_CLASS` and its file `multiJarLauncherClass.ts`.
    const constant = name.replace(/(?<=[a-z])(?=[A-Z])/g, '_').toUpperCase()
    const text = `// Made from ${name}.java by scripts/compileJavaClasses.mjs.
export const ${constant}_CLASS = Buffer.from(
  \`
${code.join('\n')}
\`,
  'base64',
)
`
    writeFileSync(join(dirname(source), `${name[0].toLowerCase()}${name.slice(1)}Class.ts`), text)
  } finally {
    rmSync(output, { recursive: true })
  }
}
