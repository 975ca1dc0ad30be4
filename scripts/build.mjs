// Builds what is out of date: the main program with its workers, the bridge programs and the pages.
import { createHash } from 'node:crypto'
import { cpSync, existsSync, mkdirSync, readFileSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { basename, join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { parseEnv } from 'node:util'
import { renameSync } from '../runtime/files/rename.js'

const root = resolve(import.meta.dirname, '..')
const dist = join(root, 'dist')

/** Each folder of `dist/`, what it is made from, and how. */
const parts = {
  main: { sources: ['runtime', 'host', 'workers', 'classfile', 'shared'], build: buildMain },
  bridge: { sources: ['bridge', 'host/page', 'shared'], build: buildBridge },
  renderer: { sources: ['ui', 'locales', 'shared', 'runtime/windows/icons'], build: buildPages },
}

/** Folders whose files the main program reads from its own folder as they are. */
const copiedBesideMain = ['runtime/windows/icons']

/** Packages that look for programs or modules in their own folder. The main program finds them where they are installed. */
export const packagesWithFiles = ['@jellybrick/dbus-next', '@napi-rs/keyring', '@photostructure/sqlite', 'node-datachannel', 'open', 'ssh2', 'systray2', 'x11']

/** Changes to these concern every part. */
const sourcesOfAll = ['package.json', 'package-lock.json', 'tsconfig.base.json', 'scripts/build.mjs', '.env']

/** What `.env` sets is built into the main program. The environment that the program is started in still wins. */
function listSettings() {
  const file = join(root, '.env')
  // Vite's own reader cuts pieces out of values with "$".
  const settings = existsSync(file) ? parseEnv(readFileSync(file, 'utf8').replace(/^\ufeff/, '')) : {}
  return Object.fromEntries(Object.entries(settings).map(([name, value]) => [`process.env.${name}`, `(process.env.${name} ?? ${JSON.stringify(value)})`]))
}

async function buildMain(outDir) {
  const { build } = await import('vite')
  const workers = readdirSync(join(root, 'workers')).filter((name) => /(Worker|Process)\.ts$/.test(name))
  await build({
    ...common,
    define: listSettings(),
    // To read hundreds of small files of packages takes longer than all else that the start does.
    ssr: { noExternal: true, external: packagesWithFiles },
    build: {
      outDir,
      ssr: true,
      target: 'node20',
      minify: false,
      sourcemap: true,
      license,
      rolldownOptions: {
        checks: { pluginTimings: false },
        // A module of another runtime, which the reader of archives asks for only there.
        external: ['original-fs'],
        input: {
          start: join(root, 'runtime/app/start.ts'),
          main: join(root, 'runtime/app/main.ts'),
          ...Object.fromEntries(workers.map((name) => [`workers/${basename(name, '.ts')}`, join(root, 'workers', name)])),
        },
        // Shared modules lie beside main.js, so that `import.meta.dirname` means the program's folder in all of them.
        output: { entryFileNames: ({ name }) => (name === 'start' ? 'start.mjs' : `${name}.js`), chunkFileNames: '[name]-[hash].js', keepNames: true },
      },
    },
  })
  for (const folder of copiedBesideMain) cpSync(join(root, folder), outDir, { recursive: true })
}

/** The scripts that are installed into pages, each whole in itself: they run before the page and can load nothing. */
async function buildBridge(outDir) {
  const { build } = await import('vite')
  const scripts = {
    // The host's own part goes before the bridge in every window.
    host: 'host/page/main.ts',
    ...Object.fromEntries(['main', 'browse', 'monitor', 'multiplayer', 'migration'].map((kind) => [kind, `bridge/${kind}.ts`])),
  }
  for (const [name, source] of Object.entries(scripts)) {
    await build({
      ...common,
      build: {
        outDir,
        emptyOutDir: false,
        target: 'chrome120',
        minify: false,
        rolldownOptions: {
          input: join(root, source),
          output: { format: 'iife', entryFileNames: `${name}.js`, keepNames: true },
        },
      },
    })
  }
}

async function buildPages(outDir, digest) {
  const { build } = await import('vite')
  await build({
    root: join(root, 'ui'),
    configFile: join(root, 'ui/vite.config.ts'),
    logLevel: 'warn',
    define: { 'globalThis.pagesBuild': JSON.stringify(digest) },
    build: { outDir, emptyOutDir: true, sourcemap: 'hidden', license, rolldownOptions: { checks: { pluginTimings: false } } },
  })
}

/** The texts that the makers of packages want beside what is built of them. */
const license = { fileName: 'licenses.md' }

const common = { root, configFile: false, publicDir: false, logLevel: 'warn' }

/** A digest over the names and contents of all files that a part is made from. */
function digestOf(sources) {
  const hash = createHash('sha1')
  const add = (path) => {
    if (!existsSync(path)) return
    if (statSync(path).isDirectory()) {
      for (const name of readdirSync(path).sort()) add(join(path, name))
    } else if (!/\.test\.ts$/.test(path)) {
      hash.update(`\0${path.slice(root.length)}\0`).update(readFileSync(path))
    }
  }
  for (const source of sources) add(join(root, source))
  return hash.digest('hex')
}

/** Builds the parts whose sources differ from those of the last build. A part is replaced only once it is whole. */
async function buildOutdated() {
  const results = await Promise.allSettled(Object.keys(parts).map(buildIfOutdated))
  const failures = results.filter(({ status }) => status === 'rejected')
  if (failures.length) throw new Error(failures.map(({ reason }) => reason.message).join('\n'))
}

async function buildIfOutdated(name) {
  const target = join(dist, name)
  const stamp = join(target, '.sources')
  const digest = digestOf([...sourcesOfAll, ...parts[name].sources])
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === digest) return

  console.log(`Building dist/${name}`)
  const fresh = join(dist, `.${name}-${process.pid}`)
  try {
    mkdirSync(fresh, { recursive: true })
    await parts[name].build(fresh, digest)
    writeFileSync(join(fresh, '.sources'), digest)
    rmSync(target, { recursive: true, force: true })
    renameSync(fresh, target)
  } finally {
    rmSync(fresh, { recursive: true, force: true })
  }
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  await buildOutdated().catch((error) => {
    console.error(error.message)
    process.exit(1)
  })
}
