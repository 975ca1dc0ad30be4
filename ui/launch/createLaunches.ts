import { shallowReactive } from 'vue'
import type { LaunchServiceMethods } from '#shared/services/LaunchService'

/** Steps of a launch before the game starts. The user can skip some of them if they take too long. */
export type LaunchStep = 'launching' | 'preparing-authlib' | 'refreshing-user' | 'checking-permission' | 'spawning-process'

const NETWORK_STEPS = ['preparing-authlib', 'refreshing-user']

/** Timeout for all network steps of a launch together, in ms. */
const PATIENCE = 30_000

/** A launch, until the process of the game is running. */
export interface Launch {
  /** Id of the account and path of the launched instance. */
  readonly key: string
  step: LaunchStep
  isCancelled: boolean
  /** Abort controllers by step. Aborting one ends the waiting for the step, but not the step itself. */
  readonly skips: Map<string, AbortController>
  /** Time at which the launch stops waiting for the network, in ms since 1970. */
  readonly deadline: number
}

/** Tracks the running launches by their operation ids. Steps with an unknown id are not tracked. */
export function createLaunches({ reportOperation: report, cancel }: Pick<LaunchServiceMethods, 'reportOperation' | 'cancel'>) {
  const launches = shallowReactive(new Map<string, Launch>())
  const find = (key: string) => [...launches.values()].filter((launch) => launch.key === key && !launch.isCancelled)

  /** Reports how long a step of the launch takes, to find out what makes launches slow. */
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
    /** Returns the current step of the newest launch of an account and instance, or an empty string. */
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

    /** Waits for a step of a launch. Fails if the user skips the step or cancels the launch. */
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
