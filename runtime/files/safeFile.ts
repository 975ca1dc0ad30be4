import { readFile } from 'node:fs/promises'
import type { Schema } from '#shared/schemas/parts'
import { ENOENT_ERROR, isSystemError, missing } from './presence.ts'
import { OWNER_ONLY, replaceFile } from './replaceFile.ts'
import { SafeJsonSerializer, type SerializerLogger } from './SafeJsonSerializer.ts'
import { setAside } from './setAside.ts'

/** A JSON file of the launcher's own. Settings can hold the password of a proxy: nobody else may read them. */
export interface SafeFile<Data> {
  write(data: Data): Promise<void>
  /** The file's content, repaired; the schema's defaults when there is none. What cannot be read is kept beside it. */
  read(): Promise<Data>
}

/** JSON files of one schema at any path. Those of instances can hold passwords for the game. */
export interface SafeIO<Data> {
  write(path: string, data: Data): Promise<void>
  /** The file's content, repaired. Fails when there is no file. What cannot be read is kept beside it. */
  read(path: string): Promise<Data>
  /** Nothing when the file cannot be read or its content cannot be repaired. What is damaged as a whole is kept beside it. */
  readIfExists(path: string): Promise<Data | undefined>
}

/**
 * Binds a JSON file to its schema.
 * @param legacyPaths where earlier versions kept the file, the latest first
 * @param defaultValue gives the first content of a file that is at none of these places
 */
export function createSafeFile<Data>(
  path: string,
  schema: Schema,
  logger?: SerializerLogger,
  legacyPaths: string[] = [],
  defaultValue?: () => Data | Promise<Data>,
): SafeFile<Data> {
  const serializer = new SafeJsonSerializer<Data>(schema, logger)
  const write = async (data: Data) => replaceFile(path, serializer.serialize(data), { overwrite: true, mode: OWNER_ONLY })

  async function takeOverLegacy(): Promise<boolean> {
    for (const legacyPath of legacyPaths) {
      try {
        await replaceFile(path, await readFile(legacyPath))
        return true
      } catch {
        // The next place may have it.
      }
    }
    return false
  }

  return {
    write,
    async read() {
      if ((await missing(path)) && !(await takeOverLegacy()) && defaultValue) {
        const value = await defaultValue()
        await write(value)
        return value
      }
      try {
        return await readStored(path, serializer, logger)
      } catch (error) {
        // Whatever is changed next replaces it.
        if (!isSystemError(error, ENOENT_ERROR)) logger?.error(await setAside(path).catch(() => error as Error))
        return serializer.deserialize(Buffer.alloc(0))
      }
    },
  }
}

export function createSafeIO<Data>(schema: Schema, logger?: SerializerLogger): SafeIO<Data> {
  const serializer = new SafeJsonSerializer<Data>(schema, logger)
  return {
    write: async (path, data) => replaceFile(path, serializer.serialize(data), { mode: OWNER_ONLY }),
    read: (path) => readStored(path, serializer, logger),
    readIfExists: async (path) => {
      try {
        const bytes = await readFile(path)
        if (!serializer.isDamaged(bytes)) return serializer.deserialize(bytes, true)
        // Repaired, it would hold the defaults, and nobody could tell them from what was chosen.
        logger?.error(await setAside(path))
        return undefined
      } catch {
        return undefined
      }
    },
  }
}

async function readStored<Data>(path: string, serializer: SafeJsonSerializer<Data>, logger?: SerializerLogger): Promise<Data> {
  const bytes = await readFile(path)
  const data = serializer.deserialize(bytes)
  if (serializer.isDamaged(bytes)) {
    logger?.error(await setAside(path))
    // Or the next start would set the same content aside again.
    await replaceFile(path, serializer.serialize(data))
  }
  return data
}
