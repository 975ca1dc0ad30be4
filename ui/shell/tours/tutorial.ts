import type { DriveStep } from 'driver.js'
import { onMounted, onUnmounted, shallowRef, toValue, watch, type InjectionKey, type MaybeRefOrGetter } from 'vue'
import { useI18n } from 'vue-i18n'
import { injection } from '../models/injection.ts'

/** Points at an element, named by a selector, and says what it is for. */
interface TourStep extends DriveStep {
  element: string
  popover: { title: string; description: string }
}

type Tutorial = ReturnType<typeof useTutorial>
export const kTutorial: InjectionKey<Tutorial> = Symbol('tutorial')

/** A tour of the page on screen. The page says what there is to see. */
export function useTutorial() {
  const { t } = useI18n()
  const steps = shallowRef<TourStep[]>([])

  /** @param next what the player does next, by its selector. Without it, they go on where they were. */
  async function start(next?: string) {
    const origin = document.activeElement as HTMLElement | null
    const [{ driver }] = await Promise.all([import('driver.js'), import('driver.js/dist/driver.css'), import('./tutorial.css')])
    if (!steps.value.length) return
    driver({
      steps: steps.value.map((step) => ({ ...step, element: () => findWhole(step.element)! })),
      popoverClass: 'tour',
      onPopoverRender({ previousButton, nextButton }) {
        // The first class has the tour's own look, and the others that of the kit's buttons.
        for (const { classList } of [previousButton, nextButton]) {
          classList.remove('driver-popover-footer-btn')
          classList.add('v-btn', 'v-btn--size-default', 'v-btn--density-default', 'v-btn--variant-text')
        }
        nextButton.classList.add('v-btn-green')
        // The tour itself gives the focus to its first button, which ends it.
        queueMicrotask(() => nextButton.focus())
      },
      // Then the tour itself gives the focus to whatever had it between two of its steps.
      onDestroyed: () => queueMicrotask(() => (next ? document.querySelector<HTMLElement>(next) : origin)?.focus()),
      // Such as the results of a search that found nothing.
      skipMissingElement: true,
      nextBtnText: t('next'),
      prevBtnText: t('previous'),
      doneBtnText: 'OK!',
      closeBtnLabel: t('close'),
    }).drive()
  }

  return { steps, start }
}

/** Of a text field, the name belongs to the part in which one types. */
function findWhole(selector: string) {
  const element = document.querySelector(selector)
  return element?.closest('.v-field') ?? element
}

/** Makes these the tour's steps for as long as the page is there. */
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
