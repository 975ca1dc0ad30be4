import { shallowReactive } from 'vue'
import type { LaunchServiceMethods } from '#shared/services/LaunchService'

/** What the page does before the game starts. Some of it the user can skip when it takes too long. */
export type LaunchStep = 'launching' | 'preparing-authlib' | 'refreshing-user' | 'checking-permission' | 'spawning-process'

/** What a launch waits for on the network. */
const NETWORK_STEPS = ['preparing-authlib', 'refreshing-user']

/** So long a launch waits for all of it together, if the user does not skip it before. In milliseconds. */
const PATIENCE = 30_000

/** One launch on its way, until the process of the game runs. */
export interface Launch {
  /** Who plays what. */
  readonly key: string
  step: LaunchStep
  isCancelled: boolean
  /** Ends the wait for a step, not the step itself. */
  readonly skips: Map<string, AbortController>
  /** When the game starts without what has not come from the network. */
  readonly deadline: number
}

/** The launches that are on their way. Each is named by its operation id; nobody follows work that has none. */
export function createLaunches({ reportOperation: report, cancel }: Pick<LaunchServiceMethods, 'reportOperation' | 'cancel'>) {
  const launches = shallowReactive(new Map<string, Launch>())
  const find = (key: string) => [...launches.values()].filter((launch) => launch.key === key && !launch.isCancelled)

  /** Times a step for those who want to know where launches lose time. */
  async function time<Result>(name: string, operationId: string, work: () => Promise<Result>): Promise<Result> {
    const startedAt = performance.now()
    let success = false
    void report({ name, operationId })
    try {
      const result = await work()
      success = true
      return result
    } finally {
      void report({ name, operationId, success, duration: performance.now() - startedAt })
    }
  }

  return {
    /** The step at which the newest launch of the key is; empty when there is none. */
    getStep: (key: string) => find(key).at(-1)?.step ?? '',
    hasAny: () => [...launches.values()].some(({ isCancelled }) => !isCancelled),

    async run<Result>(key: string, operationId: string, work: (launch: Launch) => Promise<Result>): Promise<Result> {
      const launch: Launch = shallowReactive({ key, step: 'launching', isCancelled: false, skips: new Map(), deadline: Date.now() + PATIENCE })
      launches.set(operationId, launch)
      try {
        return await time('launching', operationId, () => work(launch))
      } finally {
        launches.delete(operationId)
      }
    },

    /** Waits for a step of a launch, and fails when the user skips it or cancels the launch. */
    track<Result>(_key: string, work: Promise<Result>, step: string, operationId: string): Promise<Result> {
      const launch = launches.get(operationId)
      if (!launch) return work
      launch.step = step as LaunchStep
      const skip = new AbortController()
      launch.skips.set(step, skip)
      const skipped = new Promise<never>((_, reject) => {
        skip.signal.addEventListener('abort', () => reject(new Error('Aborted')))
      })
      const timer = NETWORK_STEPS.includes(step) ? setTimeout(() => skip.abort(), launch.deadline - Date.now()) : undefined
      return time(step, operationId, () => Promise.race([work, skipped])).finally(() => clearTimeout(timer))
    },

    skip: (key: string, step: LaunchStep) => find(key).forEach(({ skips }) => skips.get(step)?.abort()),

    cancel(key: string) {
      for (const [operationId, launch] of launches) {
        if (launch.key !== key || launch.isCancelled) continue
        launch.isCancelled = true
        void cancel(operationId)
        for (const skip of launch.skips.values()) skip.abort()
      }
    },
  }
}
