import { isListSchema, TagType, type Schema } from './TagType.ts'

export class ReadContext {
  constructor(
    readonly schema: Schema | undefined,
    readonly tagType: TagType,
  ) {}

  /** Returns the context for reading a value within this one, by the value's type or schema. */
  fork(child: Schema): ReadContext {
    if (typeof child === 'number') return WITHOUT_SCHEMA[child]
    return new ReadContext(child, isListSchema(child) ? TagType.List : TagType.Compound)
  }
}

/** Contexts for values without a schema, by type. Most values have none, and share these. */
const WITHOUT_SCHEMA = Array.from({ length: TagType.LongArray + 1 }, (_, type) => new ReadContext(undefined, type as TagType))
