import { type ChildProcess, type SpawnOptions, spawn as spawnProcess } from 'node:child_process'
import { mkdir } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { getDefaultHighWaterMark, setDefaultHighWaterMark } from 'node:stream'
import { handleOnlyExists } from '../../files/presence.ts'
import { replaceFile } from '../../files/replaceFile.ts'
import { MinecraftFolder } from '../versions/MinecraftFolder.ts'
import { Version } from '../versions/Version.ts'
import { isBatchFile, toShellCommand } from './batchFile.ts'
import { generateArguments } from './generateArguments.ts'
import { generateArgumentsServer } from './generateArgumentsServer.ts'
import type { LaunchOption, ServerLaunchOption } from './LaunchOption.ts'
import { LaunchPrecheck } from './LaunchPrecheck.ts'
import { getLogArgument } from './safeLog.ts'

/**
 * Starts the game. If that fails, the returned process has no pid, and emits "error" shortly after. Add a listener before awaiting
 * anything else.
 */
export async function launch(options: LaunchOption): Promise<ChildProcess> {
  const gamePath = resolve(options.gamePath)
  const folder = new MinecraftFolder(options.resourcePath || gamePath)
  const version = typeof options.version === 'string' ? await Version.parse(folder, options.version) : options.version
  const resolved: LaunchOption = { ...options, gamePath, resourcePath: folder.root, version }

  const command = await generateArguments(resolved)
  const prechecks = options.prechecks ?? LaunchPrecheck.DEFAULT_PRECHECKS
  await Promise.all(prechecks.map((check) => check(folder, version, resolved)))
  return start(command, { cwd: gamePath, ...options.extraExecOption }, options)
}

/** Starts a server. Reports a failure like `launch`. */
export async function launchServer(options: ServerLaunchOption): Promise<ChildProcess> {
  return start(generateArgumentsServer(options), { env: process.env, ...options.extraExecOption }, options)
}

async function start(
  [program, ...args]: string[],
  options: SpawnOptions,
  { log, spawn = spawnQuietly }: Pick<LaunchOption, 'log' | 'spawn'>,
): Promise<ChildProcess> {
  const folder = String(options.cwd ?? '')
  // Systems report a missing working directory as if the program were missing, so it is created.
  if (folder) await ensureFolder(folder)
  if (log && args.includes(getLogArgument(log))) await replaceFile(join(folder, log.name), log.content)
  if (!isBatchFile(program)) return spawn(program, args, options)
  const { command, variables } = toShellCommand([program, ...args])
  const env = { ...(options.env ?? process.env), ...variables }
  return spawn(process.env.ComSpec ?? 'cmd.exe', command, { ...options, env, windowsVerbatimArguments: true })
}

/** Leaves the process's output in its pipes until it is read. By default, Node would wake the launcher for each line. */
function spawnQuietly(program: string, args: string[], options: SpawnOptions): ChildProcess {
  const usual = getDefaultHighWaterMark(false)
  setDefaultHighWaterMark(false, 1)
  try {
    return spawnProcess(program, args, options)
  } finally {
    setDefaultHighWaterMark(false, usual)
  }
}

/** Creates only the last folder of a path: if its parent is missing as well, the path is probably wrong. */
async function ensureFolder(path: string) {
  await mkdir(path).catch(handleOnlyExists)
}
