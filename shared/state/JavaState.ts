/*
 * Keeps the list of Java installations with one record per path: an update changes the record with
 * that path or appends a new one, and a removal filters by path.
 */
import type { JavaRecord } from '../java/JavaRecord.ts'

export class JavaState {
  static readonly stateName = 'JavaState'
  static readonly mutations = ['javaUpdate', 'javaRemove'] as const

  all: JavaRecord[] = []

  javaUpdate(records: JavaRecord | JavaRecord[]) {
    for (const record of Array.isArray(records) ? records : [records]) {
      const existing = this.all.find(({ path }) => path === record.path)
      if (existing) {
        existing.majorVersion = record.majorVersion
        existing.version = record.version
        existing.valid = record.valid
        // An update without an architecture keeps the known one.
        if (record.arch) existing.arch = record.arch
      } else {
        this.all.push(record)
      }
    }
  }

  javaRemove({ path }: JavaRecord) {
    this.all = this.all.filter((java) => java.path !== path)
  }
}
