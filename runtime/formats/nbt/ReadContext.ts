import { isListSchema, TagType, type Schema } from './TagType.ts'

/** What is known of a value before it is read. */
export class ReadContext {
  constructor(
    readonly schema: Schema | undefined,
    readonly tagType: TagType,
  ) {}

  /** The context of a value within this one, from its kind or from what the schema says of it. */
  fork(child: Schema): ReadContext {
    if (typeof child === 'number') return WITHOUT_SCHEMA[child]
    return new ReadContext(child, isListSchema(child) ? TagType.List : TagType.Compound)
  }
}

/** Most values have no schema, and need no context of their own. */
const WITHOUT_SCHEMA = Array.from({ length: TagType.LongArray + 1 }, (_, type) => new ReadContext(undefined, type as TagType))
