import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'

/** Something that keeps people out who use keys, hear the page or see little. */
export interface Barrier {
  /** What is wrong, as the checker says it. */
  cause: string
  /** Selectors of the elements that have it. */
  elements: string[]
}

const CHECKER = readFileSync(join(import.meta.dirname, '../../node_modules/axe-core/axe.min.js'), 'utf8')
const LEVELS = ['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa', 'wcag22aa']
/** The kit keeps the last tooltip, empty, for the next one. */
const NOT_WORTH_A_CHANGE = ['aria-tooltip-name']

/** Looks for what breaks the levels A and AA of the guidelines for accessible pages. */
export async function findBarriers(page: Page): Promise<Barrier[]> {
  if (!(await page.evaluate(() => 'axe' in window))) await page.evaluate(CHECKER)
  return page.evaluate(async (levels, ignored) => {
    const rules = Object.fromEntries(ignored.map((rule) => [rule, { enabled: false }]))
    const { violations } = await (window as any).axe.run({ runOnly: levels, rules, resultTypes: ['violations'] })
    return violations.map(({ id, help, nodes }: any) => ({ cause: `${help} (${id})`, elements: nodes.map(({ target }: any) => target.join(' ')) }))
  }, LEVELS, NOT_WORTH_A_CHANGE)
}

/** Lists what was found in all pictures, the most frequent cause first. */
export function describeBarriers(found: Map<string, Barrier[]>): string {
  const causes = new Map<string, string[]>()
  for (const [picture, barriers] of found) {
    for (const { cause, elements } of barriers) causes.set(cause, [...(causes.get(cause) ?? []), `  ${picture}: ${elements.join(', ')}`])
  }
  const sorted = [...causes].sort(([, some], [, others]) => others.length - some.length)
  return sorted.map(([cause, places]) => `${cause}: ${places.length} pictures\n${places.join('\n')}\n`).join('\n')
}
