import { file, list, number, record, text } from './parts.ts'

/** `java.json`: the Java runtimes that the launcher knows. */
export const JavaSchema = file({
  all: list(record({ path: text(), version: text(), majorVersion: number() }), []),
})
