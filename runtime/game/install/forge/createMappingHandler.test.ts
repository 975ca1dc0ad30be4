/*
 * Checks when the mapping handler writes the game's names itself and when it leaves them to the
 * processor. Each case gets a fresh game folder with a version file, a small compiled library in
 * place of the real converter, and a fake `fetch` in which the official address fails and others
 * serve the text of the case. The result is the content of the output file, or false if the
 * handler declined. The cases that convert names start a real Java.
 */
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { beforeAll, expect, test, vi } from 'vitest'
import { createTestFolder } from '#tests/support/folders'
import { compileJava, createJar } from '#tests/world/jars'
import { MinecraftFolder } from '../../versions/MinecraftFolder.ts'
import { createMappingHandler } from './createMappingHandler.ts'

/** Stands in for the library that converts mappings. It writes the name of the format, then the content that it has read. */
const LIBRARY = `package net.minecraftforge.srgutils;
  import java.io.File; import java.nio.file.*;
  public interface IMappingFile {
    enum Format { SRG, TSRG, TSRG2 }
    static IMappingFile load(File file) throws Exception {
      String names = new String(Files.readAllBytes(file.toPath()));
      return (path, form, reversed) -> Files.write(path, (form + (reversed ? " reversed " : " ") + names).getBytes());
    }
    void write(Path path, Format form, boolean reversed) throws Exception;
  }`

/**
 * Compiled once and written into the folder of each case, as compiling takes longer than the cases
 * themselves need it to.
 */
let library: Buffer
beforeAll(async () => {
  library = await createJar(await compileJava(undefined, { 'IMappingFile.java': LIBRARY }))
})

const sha1 = (text: string) => createHash('sha1').update(text).digest('hex')
const settings = { apiSets: [{ name: 'mirror', url: 'https://mirror.example' }], apiSetsPreference: '' }

interface Case {
  /** Mappings that the mirror serves. The official server never answers. */
  text?: string
  isSanitized?: boolean
  digest?: string
  /** Whether the server does not answer, until the user cancels the install. */
  isStopped?: boolean
}

async function handle({ text = 'the names', isSanitized = false, digest, isStopped = false }: Case) {
  const folder = new MinecraftFolder(createTestFolder())
  const write = (path: string, content: Buffer | string) => {
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, content)
  }
  // The version file names the digest of "the names", so any other text from the mirror has to be
  // turned down.
  write(
    folder.getVersionJson('1.20.1'),
    JSON.stringify({ downloads: { client_mappings: { url: 'https://official.example/client.txt', sha1: sha1('the names') } } }),
  )
  write(folder.getLibraryByPath('org/tool/1/tool-1.jar'), library)
  const output = folder.getLibraryByPath('names/client.tsrg')
  const stop = new AbortController()
  const fetch = vi.fn(async (url: string, { signal }: RequestInit) => {
    // The request settles only through its signal, so this case ends only if the handler passes
    // the signal on to `fetch`.
    if (isStopped) await new Promise((_resolve, reject) => signal!.addEventListener('abort', reject))
    return new Response(text, { status: url.includes('official') ? 500 : 200 })
  })
  const handler = createMappingHandler(folder, settings, false, { fetch: fetch as never })
  const args = ['--task', 'DOWNLOAD_MOJMAPS', '--version', '1.20.1', '--side', 'client', '--output', output, ...(isSanitized ? ['--sanitize'] : [])]
  // An empty digest stands for a processor whose output has no published digest.
  const handling = handler({ jar: 'org:tool:1', classpath: [], args, outputs: { [output]: digest ?? '' } }, 'java', stop.signal)
  if (isStopped) {
    // The abort must hit a request that is under way, not the steps before it.
    await vi.waitFor(() => expect(fetch).toHaveBeenCalled())
    stop.abort()
  }
  const isDone = await handling
  // The output exists exactly if the handler reports success. After a refusal, nothing may lie
  // there that looks like a result.
  expect(existsSync(output)).toBe(isDone)
  return isDone && readFileSync(output, 'utf8')
}

test.each<[string, Case, string | false]>([
  ['as they are', {}, 'the names'],
  ['in the form whose digest is named', { isSanitized: true, digest: sha1('TSRG2 reversed the names') }, 'TSRG2 reversed the names'],
  ['by the processor, when no form has the digest', { isSanitized: true, digest: sha1('other') }, false],
  ['by the processor, when no digest tells the form', { isSanitized: true }, false],
  ['by the processor, when the mirror has others', { text: 'a web page' }, false],
])('the names of the game are written %s', async (_how, options, expected) => {
  expect(await handle(options)).toBe(expected)
})

// The handler has to reject here. If it returned false, the installer would take the stop for a
// refusal and turn to the processor.
test('an install that is stopped does not wait for a silent server', async () => {
  await expect(handle({ isStopped: true })).rejects.toThrow('aborted')
})
