import { readFile } from 'node:fs/promises'
import type { Schema } from '#shared/schemas/parts'
import { ENOENT_ERROR, isSystemError, missing } from './presence.ts'
import { OWNER_ONLY, replaceFile } from './replaceFile.ts'
import { SafeJsonSerializer, type SerializerLogger } from './SafeJsonSerializer.ts'
import { setAside } from './setAside.ts'

/** A JSON file of the launcher. Other users cannot read it, because settings can contain the password of a proxy. */
export interface SafeFile<Data> {
  write(data: Data): Promise<void>
  /** Returns the repaired content, or the schema's defaults if there is no file. Keeps a copy of a damaged file. */
  read(): Promise<Data>
}

/** Reads and writes JSON files of one schema. Other users cannot read them, because those of instances can contain passwords. */
export interface SafeIO<Data> {
  write(path: string, data: Data): Promise<void>
  /** Returns the repaired content. Rejects if there is no file. Keeps a copy of a damaged file. */
  read(path: string): Promise<Data>
  /** Returns undefined if the file cannot be read or repaired. Keeps a copy of a damaged file. */
  readIfExists(path: string): Promise<Data | undefined>
}

/**
 * Creates the functions for reading and writing a JSON file of the launcher.
 * @param legacyPaths where earlier versions stored the file, the latest first
 * @param defaultValue returns the first content, if the file is at none of these paths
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
        // An earlier version may have stored the file at the next path.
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
        // The damaged file is copied, because the next write replaces it.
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
        // A repaired file would only contain defaults, which could not be told from the user's own choice.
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
    // If the repaired content were not written now, the next start would copy the damaged file again.
    await replaceFile(path, serializer.serialize(data))
  }
  return data
}
