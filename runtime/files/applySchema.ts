import type { Schema } from '#shared/schemas/parts'

/** An error in a value, with the names that JSON Schema's validators use. */
export interface SchemaError {
  /** JSON Pointer to the value. */
  instancePath: string
  keyword: 'type' | 'enum' | 'anyOf' | 'required'
  params: { type?: string; allowedValues?: unknown[]; missingProperty?: string }
  message: string
}

type JsonObject = Record<string, unknown>

/**
 * Validates a value, adds the defaults of absent properties, and removes properties that the schema excludes. Validators that
 * compile schemas take longer for that than reading all files at the start.
 * @returns the first error; with `anyOf`, the first error of each alternative
 */
export function applySchema(schema: Schema, value: unknown, path = '', hasDefaults = true): SchemaError[] {
  const { type, enum: allowedValues, anyOf } = schema
  if (type && type !== getType(value)) return [{ instancePath: path, keyword: 'type', params: { type }, message: `must be ${type}` }]
  if (anyOf) {
    const errors: SchemaError[] = []
    // No defaults are added while an alternative of the schema is tried, because the value may match another.
    const isOfOne = anyOf.some((kind) => {
      const found = applySchema(kind, value, path, false)
      errors.push(...found)
      return found.length === 0
    })
    if (!isOfOne) return [...errors, { instancePath: path, keyword: 'anyOf', params: {}, message: 'must match a schema in anyOf' }]
  }
  if (allowedValues && !allowedValues.includes(value)) {
    return [{ instancePath: path, keyword: 'enum', params: { allowedValues }, message: 'must be equal to one of the allowed values' }]
  }
  if (Array.isArray(value)) {
    const { items } = schema
    return items ? findFirst(value.keys(), (index) => applySchema(items, value[index], `${path}/${index}`, hasDefaults)) : []
  }
  return getType(value) === 'object' ? applyToObject(schema, value as JsonObject, path, hasDefaults) : []
}

function applyToObject(schema: Schema, value: JsonObject, path: string, hasDefaults: boolean): SchemaError[] {
  const { properties = {}, required = [], additionalProperties } = schema
  const names = Object.keys(properties)
  for (const name of hasDefaults ? names : []) {
    const { default: initial } = properties[name]
    if (value[name] === undefined && initial !== undefined) value[name] = structuredClone(initial)
  }
  const missingProperty = required.find((name) => value[name] === undefined)
  if (missingProperty !== undefined) {
    return [{ instancePath: path, keyword: 'required', params: { missingProperty }, message: `must have required property '${missingProperty}'` }]
  }

  const check = (name: string, itsSchema: Schema) => applySchema(itsSchema, value[name], `${path}/${escape(name)}`, hasDefaults)
  const others = additionalProperties === undefined ? [] : Object.keys(value).filter((name) => !names.includes(name))
  if (additionalProperties === false) for (const name of others) delete value[name]
  const errors = additionalProperties ? findFirst(others, (name) => check(name, additionalProperties)) : []
  if (errors.length > 0) return errors
  const present = names.filter((name) => value[name] !== undefined)
  return findFirst(present, (name) => check(name, properties[name]))
}

function findFirst<Item>(items: Iterable<Item>, check: (item: Item) => SchemaError[]): SchemaError[] {
  for (const item of items) {
    const errors = check(item)
    if (errors.length > 0) return errors
  }
  return []
}

function getType(value: unknown): string {
  if (value === null) return 'null'
  return Array.isArray(value) ? 'array' : typeof value
}

const escape = (name: string) => name.replaceAll('~', '~0').replaceAll('/', '~1')
