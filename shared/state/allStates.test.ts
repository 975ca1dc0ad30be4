import { expect, test } from 'vitest'
import { AllStates } from './allStates.ts'
import { ServerInfoState } from './ServerInfoState.ts'

// Windows replay mutations by these names: one that is missing in a list would silently stay in the main process.
test.each([...AllStates, ServerInfoState])('$stateName lists its name and all its mutations', (State) => {
  const methods = Object.getOwnPropertyNames(State.prototype).filter((name) => name !== 'constructor')
  expect([State.stateName, ...State.mutations]).toEqual([State.name, ...methods])
})
