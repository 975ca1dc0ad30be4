import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'

/** Something that keeps people out who use keys, hear the page or see little. */
export interface Barrier {
  cause: string
  /** The element that has it, as it begins in the page. */
  element: string
}

const CHECKER = readFileSync(join(import.meta.dirname, '../../node_modules/axe-core/axe.min.js'), 'utf8')
const LEVELS = ['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa']
const RULES = {
  // Nobody demands it, but whoever hears the page is to know what has opened.
  'aria-dialog-name': { enabled: true },
  // The kit keeps the last tooltip, empty, for the next one.
  'aria-tooltip-name': { enabled: false },
  // Cards are called by their titles. Nobody wants to hear all that is on them each time.
  'label-content-name-mismatch': { enabled: false },
}
/** Buttons say by themselves that they are busy. */
const BUSY = '.v-btn__loader'

/** Looks for what breaks the levels A and AA of the guidelines for accessible pages. */
export async function findBarriers(page: Page): Promise<Barrier[]> {
  if (!(await page.evaluate(() => 'axe' in window))) await page.evaluate(CHECKER)
  return page.evaluate(
    async (runOnly, rules, exclude) => {
      const { violations } = await (window as any).axe.run({ exclude: [exclude] }, { runOnly, rules, resultTypes: ['violations'] })
      return violations.flatMap(({ id, help, nodes }: any) =>
        nodes.map(({ html, any, all, none }: any) => ({
          cause: `${help} (${id}): ${[...any, ...all, ...none].map(({ message }) => message).join(' ')}`,
          // Numbers that the kit gives out differ from one picture to the next.
          element: html.replace(/>.*/s, '>').replace(/ (id|aria-controls|aria-owns|aria-labelledby|data-v-\w+|style)="[^"]*"/g, ''),
        })),
      )
    },
    LEVELS,
    RULES,
    BUSY,
  )
}

/** Lists what was found by its cause, with the pictures that show it. */
export function describeBarriers(found: Map<string, Barrier[]>): string {
  const causes = new Map<string, Map<string, Set<string>>>()
  for (const [picture, barriers] of found) {
    for (const { cause, element } of barriers) {
      if (!causes.has(cause)) causes.set(cause, new Map())
      const elements = causes.get(cause)!
      elements.set(element, (elements.get(element) ?? new Set()).add(picture))
    }
  }
  return [...causes]
    .map(([cause, elements]) => `${cause}\n${[...elements].map(([element, pictures]) => `  ${element}\n    in ${[...pictures].join(', ')}\n`).join('')}\n`)
    .join('')
}
