import { effectScope, nextTick, ref } from 'vue'
import { expect, test, vi } from 'vitest'
import { createPromiseSignal } from '#shared/util/promiseSignal'
import { useAnswer } from './useAnswer.ts'

vi.spyOn(console, 'error').mockReturnValue()

/** Creates a `useAnswer` whose requests the test answers. */
function setUp(delay = 0, about?: (question: string) => string) {
  const question = ref('a')
  const runs: { question: string; signal: AbortSignal; answer: ReturnType<typeof createPromiseSignal<string>> }[] = []
  const ask = (signal: AbortSignal) => {
    const answer = createPromiseSignal<string>()
    runs.push({ question: question.value, signal, answer })
    return answer.promise
  }
  const model = effectScope().run(() => useAnswer(() => question.value, ask, { delay, about: about && (() => about(question.value)) }))!
  const turnTo = async (next: string) => {
    question.value = next
    await nextTick()
  }
  const state = () => [model.answer.value, model.isPending.value]
  return { question, runs, model, turnTo, state }
}
const settle = () => new Promise((resolve) => setTimeout(resolve))

test('gives the answer to the latest question, whatever comes first', async () => {
  const { runs, turnTo, state } = setUp()
  expect(state()).toEqual([undefined, true])
  runs[0]!.answer.resolve('about a')
  await settle()
  expect(state()).toEqual(['about a', false])

  await turnTo('b')
  await turnTo('c')
  expect(runs.map(({ question, signal }) => [question, signal.aborted])).toEqual([
    ['a', true],
    ['b', true],
    ['c', false],
  ])
  runs[2]!.answer.resolve('about c')
  await settle()
  runs[1]!.answer.resolve('about b')
  await settle()
  expect(state()).toEqual(['about c', false])
})

test('asks once the question has settled, and not again what it knows', async () => {
  const { runs, turnTo, state, model } = setUp(20)
  const wait = () => new Promise((resolve) => setTimeout(resolve, 60))
  await wait()
  // The parameters change, and change back before a request is sent.
  await turnTo('b')
  runs[0]!.answer.resolve('about a')
  await settle()
  expect(state()).toEqual([undefined, true])
  await turnTo('a')
  await wait()
  runs[1]!.answer.resolve('about a')
  await settle()
  expect(state()).toEqual(['about a', false])

  await turnTo('c')
  void model.refresh()
  await wait()
  expect(runs.map(({ question }) => question)).toEqual(['a', 'a', 'c'])
})

test('asks again what was dropped when the question changed for a moment', async () => {
  const { question, runs, turnTo, state } = setUp()
  question.value = 'b'
  await turnTo('a')
  runs.at(-1)!.answer.resolve('about a')
  await settle()
  expect(state()).toEqual(['about a', false])
})

test('asks about something new at once, and never gives it the answer about the old', async () => {
  const { runs, turnTo, state } = setUp(20, ([subject]) => subject!)
  runs[0]!.answer.resolve('about a')
  await settle()
  await turnTo('a, in other words')
  expect(state()).toEqual(['about a', true])
  await turnTo('b')
  expect([...state(), runs.at(-1)!.question]).toEqual([undefined, true, 'b'])
})

test('tells a failure, and forgets the answer to another question', async () => {
  const { runs, turnTo, model } = setUp()
  runs[0]!.answer.resolve('about a')
  await settle()
  await turnTo('b')
  runs[1]!.answer.reject(new Error('no idea'))
  await settle()
  expect([model.answer.value, model.isPending.value, String(model.error.value)]).toEqual([undefined, false, 'Error: no idea'])
})
