// Builds the outdated parts of `dist/`: the main program with its workers, the preload scripts and the pages.
import { createHash } from 'node:crypto'
import { cpSync, existsSync, mkdirSync, readFileSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { basename, join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { parseEnv } from 'node:util'
import { renameSync } from '../runtime/files/rename.js'

const root = resolve(import.meta.dirname, '..')
const dist = join(root, 'dist')

/** Each part of `dist/` with its sources and its build function. */
const parts = {
  main: { sources: ['runtime', 'host', 'workers', 'classfile', 'shared'], build: buildMain },
  bridge: { sources: ['bridge', 'host/page', 'shared'], build: buildBridge },
  renderer: { sources: ['ui', 'locales', 'shared', 'runtime/windows/icons'], build: buildPages },
}

/** Folders that the main program reads at run time, copied next to it. */
const copiedBesideMain = ['runtime/windows/icons']

/** Packages that load files from their own folder at run time, so they are not bundled. */
export const packagesWithFiles = ['@jellybrick/dbus-next', '@napi-rs/keyring', '@photostructure/sqlite', 'node-datachannel', 'open', 'ssh2', 'systray2', 'x11']

/** A change of one of these files rebuilds every part. */
const sourcesOfAll = ['package.json', 'package-lock.json', 'tsconfig.base.json', 'scripts/build.mjs', '.env']

/** Builds the variables of `.env` into the main program, as defaults for missing environment variables. */
function listSettings() {
  const file = join(root, '.env')
  // Parsed by Node, as Vite's own parser of `.env` files replaces variables in values that contain "$".
  const settings = existsSync(file) ? parseEnv(readFileSync(file, 'utf8').replace(/^\ufeff/, '')) : {}
  return Object.fromEntries(Object.entries(settings).map(([name, value]) => [`process.env.${name}`, `(process.env.${name} ?? ${JSON.stringify(value)})`]))
}

async function buildMain(outDir) {
  const { build } = await import('vite')
  const workers = readdirSync(join(root, 'workers')).filter((name) => /(Worker|Process)\.ts$/.test(name))
  await build({
    ...common,
    define: listSettings(),
    // Packages are bundled, as reading their hundreds of small files would take most of the start.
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
        // Not bundled, as `@electron/asar` imports this module only within Electron.
        external: ['original-fs'],
        input: {
          start: join(root, 'runtime/app/start.ts'),
          main: join(root, 'runtime/app/main.ts'),
          ...Object.fromEntries(workers.map((name) => [`workers/${basename(name, '.ts')}`, join(root, 'workers', name)])),
        },
        // Shared chunks are put next to main.js, so that `import.meta.dirname` is the same folder in all of them.
        output: { entryFileNames: ({ name }) => (name === 'start' ? 'start.mjs' : `${name}.js`), chunkFileNames: '[name]-[hash].js', keepNames: true },
      },
    },
  })
  for (const folder of copiedBesideMain) cpSync(join(root, folder), outDir, { recursive: true })
}

/** Preload scripts are single files, as they run before the page and cannot import others. */
async function buildBridge(outDir) {
  const { build } = await import('vite')
  const scripts = {
    // Makes the browser's window behave like a program's own. Runs before the window's other preload script.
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

/** File with the licences of the bundled packages, which these require. */
const license = { fileName: 'licenses.md' }

const common = { root, configFile: false, publicDir: false, logLevel: 'warn' }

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

/** Builds the parts whose sources changed since the last build. The old part is replaced only after a successful build. */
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
