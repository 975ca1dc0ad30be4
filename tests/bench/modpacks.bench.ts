/*
 * Creates a game with large mods and thousands of small files, and times the launcher's export,
 * import and upload to a server against zip, unzip and scp. The rounds of exports come first, then
 * one untimed export creates the pack that both the launcher and unzip unpack. The upload uses a
 * second, separate instance in the same launcher, which therefore quits only after it. The
 * preparation of files and the removal of old results stay outside the measured times.
 */
import { execFile } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { mkdir, readdir, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { promisify } from 'node:util'
import type { Home } from '../driver/Home.ts'
import { Launcher } from '../driver/Launcher.ts'
import { createArchive } from '../support/createArchive.ts'
import { compare, type Benchmark, type Measurement } from './Benchmark.ts'
import { startSshd } from './startSshd.ts'
import { withHome } from './withHome.ts'

const ROUNDS = 3
const MODS = 60
const MOD_SIZE = 4 * 1024 * 1024
const CONFIGS = 3000

const run = promisify(execFile)

async function time(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now()
  await work()
  return performance.now() - start
}

/** Measures the upload of a server with 200 MB and hundreds of small files to an SSH server on this machine. */
async function measureUpload(home: Home, launcher: Launcher): Promise<Measurement> {
  const what = 'uploading a server of 200 MB'
  // A failed start becomes a value instead of an exception, so the result says that the upload was
  // not measured, and the times of export and import are still reported.
  const sshd = await startSshd(home.path('sshd')).catch((error: Error) => error)
  if (sshd instanceof Error) return { what, ours: `not measured without sshd (${sshd.message.split('\n')[0]})`, goal: 'at most 1.5 times', isMet: false }

  const write = async (path: string, content: string | Buffer) => {
    await mkdir(dirname(path), { recursive: true })
    await writeFile(path, content)
  }
  const version = { id: '1.20.1', inheritsFrom: '1.20.1', mainClass: 'Main', libraries: [], arguments: { game: [], jvm: [] } }
  await write(join(home.games, 'versions/1.20.1/server.json'), JSON.stringify(version))
  // These 40 MB and the 40 mods of 4 MB below add up to the 200 MB of the upload. Random bytes
  // cannot be compressed, so compression would not shorten the transfer.
  await write(join(home.games, 'libraries/net/minecraft/server/1.20.1/server-1.20.1-bundled.jar'), randomBytes(40e6))
  const path: string = await launcher.call('InstanceService', 'createInstance', { name: 'Server', runtime: { minecraft: '1.20.1' } })
  const mods = Array.from({ length: 40 }, (_, mod) => `mods/${mod}.jar`)
  const configs = Array.from({ length: 500 }, (_, index) => `config/${index}.toml`)
  for (const name of mods) await write(join(path, 'server', name), randomBytes(4e6))
  for (const name of configs) await write(join(path, 'server', name), 'a = 1\n')

  const { port, username, key } = sshd
  const [ours, other] = [home.path('uploaded'), home.path('copied')]
  const upload = {
    output: { type: 'ssh', host: '127.0.0.1', port, username, credentials: { privateKey: key }, path: ours },
    options: { version: '1.20.1', gameDirectory: path },
    files: [...mods, ...configs].map((name) => ({ path: name, hashes: {} })),
  }
  // scp copies the folder that the launcher has just uploaded, so both transfer the same files.
  // The two options keep scp from asking about the unknown key of the server, and from adding it
  // to the user's own list of hosts.
  const scp = [
    '-r',
    '-q',
    '-i',
    key,
    '-P',
    `${port}`,
    '-o',
    'StrictHostKeyChecking=no',
    '-o',
    'UserKnownHostsFile=/dev/null',
    ours,
    `${username}@127.0.0.1:${other}`,
  ]
  const times = { ours: [] as number[], scp: [] as number[] }
  for (let round = 0; round < ROUNDS; round++) {
    // With an existing target, `scp -r` would create another folder inside it instead of the same
    // tree again. The launcher has to upload first afterwards, as its result is the source for
    // scp.
    for (const folder of [ours, other]) await rm(folder, { recursive: true, force: true })
    times.ours.push(await time(() => launcher.call('InstanceIOService', 'exportInstanceAsServer', upload)))
    times.scp.push(await time(() => run('scp', scp)))
  }
  sshd.stop()
  return compare(what, times.ours, 'scp -r', times.scp, 1.5)
}

/** Compares the export and import of a game with 240 MB of mods and thousands of small files with zip and unzip. */
const measure: Benchmark = () =>
  withHome(async (home, display) => {
    const launcher = await Launcher.start({ home, display })
    await (await launcher.page()).waitForSelector('nav [aria-current]')
    const path: string = await launcher.call('InstanceService', 'createInstance', { name: 'Large', runtime: { minecraft: '1.20.1' } })
    await mkdir(join(path, 'mods'), { recursive: true })
    await mkdir(join(path, 'config'), { recursive: true })
    for (let mod = 0; mod < MODS; mod++) {
      // Each mod is a real archive with metadata and 4 MiB of random data, so 60 of them make 240
      // MiB that hardly shrink when they are packed.
      const archive = await createArchive({ 'fabric.mod.json': { id: `mod${mod}`, version: '1' }, data: randomBytes(MOD_SIZE) })
      await writeFile(join(path, 'mods', `${mod}.jar`), archive)
    }
    const mods = Array.from({ length: MODS }, (_, mod) => `mods/${mod}.jar`)
    const configs = Array.from({ length: CONFIGS }, (_, index) => `config/${index}.toml`)
    // A small file has 20 equal lines: for `config/0.toml`, 20 times 23 bytes, or 460 bytes.
    for (const name of configs) await writeFile(join(path, name), `name = "${name}"\n`.repeat(20))

    const times = { exporting: [] as number[], zip: [] as number[], importing: [] as number[], unzip: [] as number[] }
    const [pack, other] = [home.path('pack.mrpack'), home.path('other.zip')]
    for (let round = 0; round < ROUNDS; round++) {
      const files = mods.map((name) => ({ path: name }))
      const options = { instancePath: path, destinationPath: pack, files, emitCurseforge: true, emitModrinth: false }
      times.exporting.push(await time(() => launcher.call('ModpackService', 'exportModpack', options)))
      // zip would update an archive that already exists rather than write a new one. Like the
      // export above, it packs just the mods.
      await rm(other, { force: true })
      times.zip.push(await time(() => run('zip', ['-r', '-q', other, 'mods'], { cwd: path })))
    }
    // The packs of the rounds above contain no small files, so the import needs this one, which
    // replaces them at the same path.
    const all = { instancePath: path, destinationPath: pack, files: [...mods, ...configs].map((name) => ({ path: name })), emitCurseforge: true }
    await launcher.call('ModpackService', 'exportModpack', all)
    for (let round = 0; round < ROUNDS; round++) {
      times.importing.push(
        await time(async () => {
          const { instancePath } = await launcher.call('ModpackService', 'importModpack', pack)
          // The folder may not exist yet while the import is running, which counts as no files.
          const count = async (name: string) => (await readdir(join(instancePath, name)).catch(() => [])).length
          // The import is complete when the files are in the instance, where they are moved after all of them were unpacked.
          while ((await count('mods')) < MODS || (await count('config')) < CONFIGS) await sleep(10)
        }),
      )
      // A new folder for each round, as unzip would otherwise ask whether to overwrite the files
      // of the previous one.
      const folder = home.path(`unzipped${round}`)
      times.unzip.push(await time(() => run('unzip', ['-q', pack, '-d', folder], { maxBuffer: 1e8 })))
    }
    const upload = await measureUpload(home, launcher)
    await launcher.quit()
    return [
      compare('exporting 240 MB of mods', times.exporting, 'zip -r', times.zip, 1),
      compare('importing them with 3,000 small files', times.importing, 'unzip', times.unzip, 2),
      upload,
    ]
  })

export default measure
