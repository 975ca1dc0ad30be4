import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'

/** An accessibility problem, for users of keyboards or screen readers, or with poor eyesight. */
export interface Barrier {
  cause: string
  /** Opening HTML tag of the element with the problem. */
  element: string
}

const CHECKER = readFileSync(join(import.meta.dirname, '../../node_modules/axe-core/axe.min.js'), 'utf8')
const LEVELS = ['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa']
const RULES = {
  // Checked although it is not part of WCAG 2.1, as screen readers need a name to announce an opened dialog.
  'aria-dialog-name': { enabled: true },
  // Not checked, as Vuetify keeps the last tooltip as an empty element.
  'aria-tooltip-name': { enabled: false },
  // Not checked, as cards are named by their titles only, so that screen readers do not read their whole content.
  'label-content-name-mismatch': { enabled: false },
}
/** Progress indicator in buttons. It needs no name, as the button itself is marked as busy. */
const BUSY = '.v-btn__loader'

/** Finds violations of WCAG 2.1, levels A and AA. */
export async function findBarriers(page: Page): Promise<Barrier[]> {
  if (!(await page.evaluate(() => 'axe' in window))) await page.evaluate(CHECKER)
  return page.evaluate(
    async (runOnly, rules, exclude) => {
      const { violations } = await (window as any).axe.run({ exclude: [exclude] }, { runOnly, rules, resultTypes: ['violations'] })
      return violations.flatMap(({ id, help, nodes }: any) =>
        nodes.map(({ html, any, all, none }: any) => ({
          cause: `${help} (${id}): ${[...any, ...all, ...none].map(({ message }) => message).join(' ')}`,
          // Generated ids and styles are left out, as they differ between pictures.
          element: html.replace(/>.*/s, '>').replace(/ (id|aria-controls|aria-owns|aria-labelledby|data-v-\w+|style)="[^"]*"/g, ''),
        })),
      )
    },
    LEVELS,
    RULES,
    BUSY,
  )
}

/** Groups the problems by cause and element, with the pictures that show them. */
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
