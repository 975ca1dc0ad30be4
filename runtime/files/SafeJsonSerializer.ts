import { AnyError, InternalError } from '#shared/exceptions/AnyError'
import type { Schema } from '#shared/schemas/parts'
import { tryParseJson } from '#shared/util/tryParseJson'
import { applySchema, type SchemaError } from './applySchema.ts'

const MAX_PASSES = 10_000

export interface SerializerLogger {
  warn(message: string, ...details: unknown[]): void
  error(error: Error): void
}

export class DeserializeJsonError extends InternalError {
  constructor(
    readonly original: string,
    readonly errors: SchemaError[],
  ) {
    super('DeserializeJsonError', 'Deserialize json error')
  }
}

/** Writes and reads JSON with a schema. Repairs what it reads, and never refuses it as a whole. */
export class SafeJsonSerializer<Data> {
  constructor(
    private readonly schema: Schema,
    private readonly logger?: SerializerLogger,
  ) {}

  serialize(data: Data): Buffer {
    const copy = JSON.parse(JSON.stringify(data))
    const errors = applySchema(this.schema, copy)
    if (errors.length > 0) {
      const lines = [`Error to serialize the datatype ${data?.constructor?.name}:`, JSON.stringify(errors), JSON.stringify(copy)]
      this.logger?.error(new AnyError('SerializeJsonError', lines.join('\n')))
    }
    return Buffer.from(JSON.stringify(copy, undefined, 2))
  }

  deserialize(bytes: Uint8Array, throwIfError = false): Data {
    // Unlike `toString` of a buffer, the decoder removes the byte order mark that some editors write.
    const text = new TextDecoder().decode(bytes)
    const { value, errors } = this.#repair(tryParseJson(text))
    if (throwIfError && errors.length > 0) throw new DeserializeJsonError(text, errors)
    return value as Data
  }

  /** Whether the content is no JSON object, so that nothing in it can be kept. */
  isDamaged(bytes: Uint8Array): boolean {
    const value = tryParseJson(new TextDecoder().decode(bytes))
    return typeof value !== 'object' || !value || Array.isArray(value)
  }

  /**
   * Removes one invalid value of a JSON file after another. The next validation adds the schema's defaults in their place. A
   * setting with an unknown value is kept, because it may be from a newer version.
   */
  #repair(value: unknown): { value: unknown; errors: SchemaError[] } {
    const unknown: Record<string, unknown> = {}
    const unknownErrors: SchemaError[] = []
    let errors: SchemaError[] = []
    for (let pass = 0; pass < MAX_PASSES; pass++) {
      errors = applySchema(this.schema, value)
      if (errors.length === 0) break
      const { instancePath, keyword, params } = errors[0]
      const isSetting = instancePath.lastIndexOf('/') === 0
      if (instancePath === '') {
        if (keyword !== 'type') break
        value = params.type === 'array' ? [] : {}
      } else if (keyword === 'type' || keyword === 'required' || (keyword === 'enum' && isSetting)) {
        try {
          const { name, removed } = removeAt(value, instancePath)
          if (keyword !== 'enum') continue
          unknown[name] = removed
          unknownErrors.push(errors[0])
        } catch (cause) {
          this.logger?.warn(`Fail to repair the json at ${instancePath}`, cause)
          break
        }
      } else {
        break
      }
    }
    return { value: Object.assign(value as object, unknown), errors: [...errors, ...unknownErrors] }
  }
}

/** Removes the value at a JSON Pointer. In an array, the next values move up. */
function removeAt(root: unknown, pointer: string): { name: string; removed: unknown } {
  const segments = pointer
    .split('/')
    .slice(1)
    .map((segment) => segment.replaceAll('~1', '/').replaceAll('~0', '~'))
  const last = segments.pop()!
  const container = segments.reduce((value, segment) => value[segment], root as any)
  const removed = container[last]
  if (Array.isArray(container)) container.splice(Number(last), 1)
  else delete container[last]
  return { name: last, removed }
}
