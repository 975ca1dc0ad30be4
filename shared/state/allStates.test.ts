import { expect, test } from 'vitest'
import { AllStates } from './allStates.ts'
import { ServerInfoState } from './ServerInfoState.ts'

/** Method names of a class, including inherited ones. */
const getMethods = (prototype: object): string[] =>
  prototype === Object.prototype ? [] : [...getMethods(Object.getPrototypeOf(prototype)), ...Object.getOwnPropertyNames(prototype)]

// Windows repeat mutations by these names. A mutation that is missing in the list would never reach them.
test.each([...AllStates, ServerInfoState])('$stateName lists its name and all its mutations', (State) => {
  const methods = new Set(getMethods(State.prototype))
  methods.delete('constructor')
  expect([State.stateName, ...State.mutations]).toEqual([State.name, ...methods])
})
