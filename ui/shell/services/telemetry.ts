import { useEventListener } from '@vueuse/core'
import { watchEffect, type Ref } from 'vue'
import type { Router } from 'vue-router'
import type { Environment } from '#shared/services/BaseService'
import { createExceptionDetails, handleException } from '#shared/telemetry/exceptionDetails'
import { TelemetryClient } from '#shared/telemetry/TelemetryClient'
import type { SettingsState } from '../models/useSettingsState.ts'

/** Sends telemetry to the main process, which forwards it. */
const telemetryClient = new TelemetryClient({
  connectionString: 'IngestionEndpoint=http://launcher/telemetry',
  fetch: (...request) => fetch(...request),
})

/** Timeout, in ms, for sending the last telemetry before the page closes. */
const FLUSH_TIMEOUT = 1000

/**
 * Reports an error with the telemetry.
 * @param severityLevel 4 if the page cannot go on
 */
export function recordException(error: unknown, severityLevel = 3) {
  // Errors of the main process arrive as records, not as instances of `Error`.
  const { name, message, stack } = (error ?? {}) as Partial<Error>
  const details = [createExceptionDetails(message ?? String(error), name, stack)]
  if (error instanceof Error) handleException(details, error)
  telemetryClient.trackException(details, severityLevel)
}

export const flushTelemetry = () => telemetryClient.flush(AbortSignal.timeout(FLUSH_TIMEOUT))

/** Reports which pages are opened, unless the user has disabled telemetry. */
export function useTelemetry(environment: Readonly<Ref<Environment | undefined>>, { state }: SettingsState, router: Router) {
  watchEffect(() => {
    if (environment.value && state.value) telemetryClient.allow(environment.value.keys.telemetry && !state.value.disableTelemetry)
  })
  useEventListener('pagehide', () => void flushTelemetry())
  router.afterEach(({ path, query }, from) => telemetryClient.trackPageView({ name: path, url: path, referrerUri: from.path }, { properties: query }))
}
