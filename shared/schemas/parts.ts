// Pieces of JSON Schema (draft-07), so that a file's schema reads like a table of its properties.
// A property with a default gets it whenever it is missing.

/** All that schemas of files may say: nothing else would be checked. */
export interface Schema {
  $schema?: string
  type?: string
  enum?: unknown[]
  anyOf?: Schema[]
  default?: unknown
  items?: Schema
  properties?: Properties
  required?: string[]
  additionalProperties?: Schema | false
}
type Properties = Record<string, Schema>

const withDefault = (value: unknown) => (value === undefined ? {} : { default: value })

export const text = (value?: string): Schema => ({ type: 'string', ...withDefault(value) })
export const number = (value?: number): Schema => ({ type: 'number', ...withDefault(value) })
export const boolean = (value?: boolean): Schema => ({ type: 'boolean', ...withDefault(value) })
export const list = (items: Schema, value?: unknown[]): Schema => ({ type: 'array', items, ...withDefault(value) })
export const oneOf = (values: unknown[], value?: unknown): Schema => ({ enum: values, ...withDefault(value) })
export const textOf = (values: string[], value?: string): Schema => ({ type: 'string', enum: values, ...withDefault(value) })

/** Any names, each with a value of one kind. */
export const mapOf = (values: Schema, value?: object): Schema => ({
  type: 'object',
  additionalProperties: values,
  ...withDefault(value),
})

/** A record with these properties, all required but the optional ones. It keeps further properties. */
export const record = (required: Properties, optional: Properties = {}, value?: object): Schema => ({
  type: 'object',
  properties: { ...required, ...optional },
  required: Object.keys(required),
  ...withDefault(value),
})

/** A whole file. Unlike the records in it, it loses every property that is not named here. */
export const file = (required: Properties, optional?: Properties): Schema => ({
  $schema: 'http://json-schema.org/draft-07/schema#',
  ...record(required, optional),
  additionalProperties: false,
})
