import { expect, test } from 'vitest'
import { AllStates } from './allStates.ts'
import { ServerInfoState } from './ServerInfoState.ts'

/** Also those that it has from another class. */
const getMethods = (prototype: object): string[] =>
  prototype === Object.prototype ? [] : [...getMethods(Object.getPrototypeOf(prototype)), ...Object.getOwnPropertyNames(prototype)]

// Windows replay mutations by these names: one that is missing in a list would silently stay in the main process.
test.each([...AllStates, ServerInfoState])('$stateName lists its name and all its mutations', (State) => {
  const methods = new Set(getMethods(State.prototype))
  methods.delete('constructor')
  expect([State.stateName, ...State.mutations]).toEqual([State.name, ...methods])
})
