import { isListSchema, TagType, type Schema } from './TagType.ts'

export class ReadContext {
  constructor(
    readonly schema: Schema | undefined,
    readonly tagType: TagType,
  ) {}

  /** Returns the context for a value within this one, by the value's type or schema. */
  fork(child: Schema): ReadContext {
    if (typeof child === 'number') return WITHOUT_SCHEMA[child]
    return new ReadContext(child, isListSchema(child) ? TagType.List : TagType.Compound)
  }
}

/** One context for each type: most values have no schema, and need no context of their own. */
const WITHOUT_SCHEMA = Array.from({ length: TagType.LongArray + 1 }, (_, type) => new ReadContext(undefined, type as TagType))
