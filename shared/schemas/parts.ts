// Functions that build JSON Schema (draft-07), so that a file's schema reads like a table of its properties. A missing property gets
// its default, if the schema has one.

/** The supported keywords of JSON Schema; others would not be checked. `Value` is the type of the values that the schema accepts. */
export interface Schema<Value = any> {
  $schema?: string
  type?: string
  enum?: Value[]
  anyOf?: Schema[]
  default?: Value
  items?: Schema
  properties?: Properties
  required?: string[]
  additionalProperties?: Schema | false
}
type Properties = Record<string, Schema>

export type ValueOf<Part> = Part extends Schema<infer Value> ? Value : never
export type ValuesOf<Parts> = { [Name in keyof Parts]: ValueOf<Parts[Name]> }
type RecordSchema<Required, Optional> = Schema<ValuesOf<Required> & Partial<ValuesOf<Optional>>>

const withDefault = <Value>(value: Value | undefined) => (value === undefined ? {} : { default: value })

export const text = (value?: string): Schema<string> => ({ type: 'string', ...withDefault(value) })
export const number = (value?: number): Schema<number> => ({ type: 'number', ...withDefault(value) })
export const boolean = (value?: boolean): Schema<boolean> => ({ type: 'boolean', ...withDefault(value) })
export const list = <Item>(items: Schema<Item>, value?: Item[]): Schema<Item[]> => ({ type: 'array', items, ...withDefault(value) })
export const oneOf = <const Value>(values: Value[], value?: NoInfer<Value>): Schema<Value> => ({ enum: values, ...withDefault(value) })
export const textOf = <const Value extends string>(values: Value[], value?: NoInfer<Value>): Schema<Value> => ({
  type: 'string',
  ...oneOf(values, value),
})

/** Schema of an object with any keys, whose values all have the same schema. */
export const mapOf = <Value>(values: Schema<Value>, value?: Record<string, Value>): Schema<Record<string, Value>> => ({
  type: 'object',
  additionalProperties: values,
  ...withDefault(value),
})

/** Schema of an object with required and optional properties. Unknown properties are kept. */
export const record = <Required extends Properties, Optional extends Properties = {}>(
  required: Required,
  optional = {} as Optional,
  value?: object,
): RecordSchema<Required, Optional> => ({
  type: 'object',
  properties: { ...required, ...optional },
  required: Object.keys(required),
  ...withDefault(value as any),
})

/** Schema of a whole file. Unlike `record`, it removes unknown properties. */
export const file = <Required extends Properties, Optional extends Properties = {}>(
  required: Required,
  optional?: Optional,
): RecordSchema<Required, Optional> => ({
  $schema: 'http://json-schema.org/draft-07/schema#',
  ...record(required, optional),
  additionalProperties: false,
})
