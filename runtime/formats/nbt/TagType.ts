const NUMBERS = {
  End: 0,
  Byte: 1,
  Short: 2,
  Int: 3,
  Long: 4,
  Float: 5,
  Double: 6,
  ByteArray: 7,
  String: 8,
  List: 9,
  Compound: 10,
  IntArray: 11,
  LongArray: 12,
} as const

/** The type of a value in an NBT file, as the number that the file has before it. */
export type TagType = (typeof NUMBERS)[keyof typeof NUMBERS]

/** A class for a record in an NBT file. Its fields are declared with `@TagType(…)`. */
export type RecordClass = new () => object

/** What is expected of a value in an NBT file: a type, a list of something, or a record with these fields. */
export type Schema = TagType | readonly [Schema] | RecordClass | { readonly [name: string]: Schema }

/** Schemas of the fields, by the prototype of their record class. */
const fieldsOfClasses = new WeakMap<object, Record<string, Schema>>()

function declareField(schema: Schema) {
  return (prototype: object, name: string) => {
    fieldsOfClasses.set(prototype, { ...fieldsOfClasses.get(prototype), [name]: schema })
  }
}

/** The types of values in NBT files. As a decorator, `@TagType(schema)` declares a field of a record class. */
export const TagType = Object.assign(declareField, NUMBERS, {
  getName: (type: number): string | undefined => Object.keys(NUMBERS)[type],
})

export const isTagType = (type: number): type is TagType => type >= TagType.End && type <= TagType.LongArray

export const isListSchema = (schema: Schema): schema is readonly [Schema] => Array.isArray(schema)

/** Returns the fields that a record schema declares, and a new record with their defaults. */
export function createRecord(schema: RecordClass | { readonly [name: string]: Schema }) {
  if (typeof schema !== 'function') return { fields: schema, record: {} }
  return { fields: fieldsOfClasses.get(schema.prototype) ?? {}, record: new schema() }
}
