/*
 * Checks that only the disabled group follows the chosen sort order, while enabled entries keep
 * theirs and those without installed files come last.
 */
import { expect, test } from 'vitest'
import { listByState } from './listByState.ts'
import { createLocalEntry } from './ProjectEntry.ts'

const pack = (title: string, disabled: boolean, mtime = 0) =>
  createLocalEntry({ id: title, title, disabled, installed: [{ path: title, enabled: !disabled, version: '', mtime }] })

test.each([
  ['', 'enabled b a disabled Cherry apple banana found'],
  ['alpha_asc', 'enabled b a disabled apple banana Cherry found'],
  ['alpha_desc', 'enabled b a disabled Cherry banana apple found'],
  ['time_desc', 'enabled b a disabled banana apple Cherry found'],
])('sorted by "%s", what the game uses keeps its order and comes first', (sort, order) => {
  // The times make banana the newest and Cherry the oldest. `b` stands before `a` on purpose, as
  // sorting the enabled ones too would swap them.
  const items = [
    pack('Cherry', true, 1),
    pack('b', false),
    createLocalEntry({ id: 'found', title: 'found' }),
    pack('apple', true, 2),
    pack('a', false),
    pack('banana', true, 3),
  ]
  expect(
    listByState(items, sort)
      .map((item) => (typeof item === 'string' ? item : item.title))
      .join(' '),
  ).toBe(order)
  expect(listByState(items.slice(2, 3), sort)).toEqual([items[2]])
})
