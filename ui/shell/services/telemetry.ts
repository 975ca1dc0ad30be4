import { useEventListener } from '@vueuse/core'
import { watchEffect, type Ref } from 'vue'
import type { Router } from 'vue-router'
import type { Environment } from '#shared/services/BaseService'
import { createExceptionDetails, handleException } from '#shared/telemetry/exceptionDetails'
import { TelemetryClient } from '#shared/telemetry/TelemetryClient'
import type { SettingsState } from '../models/useSettingsState.ts'

/** What the maker learns of this page. It goes to the main process, which passes it on. */
const telemetryClient = new TelemetryClient({
  connectionString: 'IngestionEndpoint=http://launcher/telemetry',
  fetch: (...request) => fetch(...request),
})

/** How long a page that is about to go waits for its last items. */
const FLUSH_TIMEOUT = 1000

/** @param severityLevel 4 when the page cannot go on */
export function recordException(error: unknown, severityLevel = 3) {
  // What the main process fails with is no longer an instance of an error here.
  const { name, message, stack } = (error ?? {}) as Partial<Error>
  const details = [createExceptionDetails(message ?? String(error), name, stack)]
  if (error instanceof Error) handleException(details, error)
  telemetryClient.trackException(details, severityLevel)
}

export const flushTelemetry = () => telemetryClient.flush(AbortSignal.timeout(FLUSH_TIMEOUT))

/** Tells which pages are opened, for as long as the user agrees. */
export function useTelemetry(environment: Readonly<Ref<Environment | undefined>>, { state }: SettingsState, router: Router) {
  watchEffect(() => {
    if (environment.value && state.value) telemetryClient.allow(environment.value.keys.telemetry && !state.value.disableTelemetry)
  })
  useEventListener('pagehide', () => void flushTelemetry())
  router.afterEach(({ path, query }, from) => telemetryClient.trackPageView({ name: path, url: path, referrerUri: from.path }, { properties: query }))
}
