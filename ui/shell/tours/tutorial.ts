import type { DriveStep } from 'driver.js'
import { onMounted, onUnmounted, shallowRef, toValue, watch, type InjectionKey, type MaybeRefOrGetter } from 'vue'
import { useI18n } from 'vue-i18n'
import { injection } from '../models/injection.ts'

interface TourStep extends DriveStep {
  element: string
  popover: { title: string; description: string }
}

type Tutorial = ReturnType<typeof useTutorial>
export const kTutorial: InjectionKey<Tutorial> = Symbol('tutorial')

/** The tour that explains a page to the user. The current page sets its steps. */
export function useTutorial() {
  const { t } = useI18n()
  const steps = shallowRef<TourStep[]>([])

  /**
   * Starts the tour of the current page.
   * @param next selector of the element that gets the focus after the tour. By default, it is the element that had the focus
   *   before
   */
  async function start(next?: string) {
    const origin = document.activeElement as HTMLElement | null
    const [{ driver }] = await Promise.all([import('driver.js'), import('driver.js/dist/driver.css'), import('./tutorial.css')])
    if (!steps.value.length) return
    driver({
      steps: steps.value.map((step) => ({ ...step, element: () => findWhole(step.element)! })),
      popoverClass: 'tour',
      onPopoverRender({ previousButton, nextButton }) {
        // Replaces the look of driver.js's buttons by that of Vuetify's.
        for (const { classList } of [previousButton, nextButton]) {
          classList.remove('driver-popover-footer-btn')
          classList.add('v-btn', 'v-btn--size-default', 'v-btn--density-default', 'v-btn--variant-text')
        }
        nextButton.classList.add('v-btn-green')
        // Focus "Next". The microtask runs after driver.js has focused its first button, which ends the tour.
        queueMicrotask(() => nextButton.focus())
      },
      // Return the focus to the page. The microtask runs after driver.js has focused the element that had the focus between two steps.
      onDestroyed: () => queueMicrotask(() => (next ? document.querySelector<HTMLElement>(next) : origin)?.focus()),
      // Skip steps whose element is missing, such as the results of a search that found nothing.
      skipMissingElement: true,
      nextBtnText: t('next'),
      prevBtnText: t('previous'),
      doneBtnText: 'OK!',
      closeBtnLabel: t('close'),
    }).drive()
  }

  return { steps, start }
}

/** Returns the element that a step of the tour explains. For a text field, the selector finds only the input, so return the whole field. */
function findWhole(selector: string) {
  const element = document.querySelector(selector)
  return element?.closest('.v-field') ?? element
}

/** Sets the steps of the tour while the page is open. */
export function useTutorialSteps(steps: MaybeRefOrGetter<TourStep[]>) {
  const tutorial = injection(kTutorial)
  onMounted(() => {
    watch(
      () => toValue(steps),
      (steps) => (tutorial.steps.value = steps),
      { immediate: true },
    )
  })
  onUnmounted(() => (tutorial.steps.value = []))
}
