/*
 * Examines the page as it is currently rendered and returns its layout faults along with the texts
 * a user can see. A first pass walks over the text nodes, works out which part of each is really
 * visible, and records faults of single texts. The visible areas it collects are then compared in
 * pairs to find overlaps, and two last passes check controls and open layers. The whole callback
 * runs inside the browser, so it can't use anything from this module's scope, and its helpers and
 * constants have to be defined within it.
 */
import type { Page } from 'puppeteer-core'

interface PageLook {
  /** Layout problems, each with the affected text. */
  faults: { kind: string; text: string }[]
  /** All visible texts, and the names of controls, which appear as tooltips. */
  texts: string[]
}

/** Finds texts that are cut off, exceed their box or the window, or overlap others. */
export const lookAtPage = (page: Page): Promise<PageLook> =>
  page.evaluate(() => {
    /** Elements whose content comes from elsewhere and may be too long, such as file names, descriptions and logs. */
    const FOREIGN = '.side-bar .name, .log, pre, code, .skip-cut'
    // A text may not exceed the nearest of these around it. They also decide whether an element
    // found in front of a text still belongs to it.
    const BOXES = '.v-btn, .v-chip, .tag, [role=tab], .v-card, .v-list-item, .v-alert, .v-field'
    // Tolerance in pixels for fractional positions: with a box ending at 100, a line ending at 101
    // passes and one ending at 102 does not.
    const SLACK = 1.5

    interface Area {
      left: number
      top: number
      right: number
      bottom: number
    }
    // Intersection of two areas. If they don't meet, the result has a negative size: 0–10 and
    // 20–30 give left 20 and right 10, which isEmpty() also counts as empty.
    const cut = (one: Area, other: Area): Area => ({
      left: Math.max(one.left, other.left),
      top: Math.max(one.top, other.top),
      right: Math.min(one.right, other.right),
      bottom: Math.min(one.bottom, other.bottom),
    })
    const isEmpty = ({ left, top, right, bottom }: Area) => right - left < 2 || bottom - top < 2
    const exceeds = (inner: Area, outer: Area) =>
      inner.left < outer.left - SLACK || inner.right > outer.right + SLACK || inner.top < outer.top - SLACK || inner.bottom > outer.bottom + SLACK

    const window_: Area = { left: 0, top: 0, right: innerWidth, bottom: innerHeight }
    const faults = new Map<string, { kind: string; text: string }>()
    // The key joins kind and text, so the same fault of a repeated text is reported once, while
    // one text can still have faults of several kinds.
    const blame = (kind: string, text: string) => faults.set(kind + text, { kind, text })
    const texts = new Set<string>()
    const seen: { text: string; element: Element; areas: Area[] }[] = []

    const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
    for (let node = walker.nextNode(); node; node = walker.nextNode()) {
      const text = node.textContent!.trim().replace(/\s+/g, ' ')
      const element = node.parentElement!
      if (!text || element.closest('script, style, .v-icon, .material-icons, [aria-hidden=true]:not(.v-label)')) continue
      if (!element.checkVisibility({ opacityProperty: true, visibilityProperty: true })) continue
      const range = document.createRange()
      range.selectNodeContents(node)
      // One rectangle for each rendered line, so a wrapped text is checked line by line and not as
      // one large block.
      const lines: Area[] = [...range.getClientRects()].filter(({ width, height }) => width > 1 && height > 1)
      if (!lines.length) continue

      // Visible area of the text within its parent elements. Content that can be scrolled into view is not cut off.
      let room = window_
      let isCut = false
      let isScrolled = false
      // Goes outwards from the text, narrowing the room by each ancestor that clips or scrolls.
      for (let box: Element | null = element; box && box !== document.body; box = box.parentElement) {
        const { overflowX, overflowY, position, textOverflow } = getComputedStyle(box)
        const area = box.getBoundingClientRect()
        // Users do not scroll sideways to read text, except in strips of pictures.
        const hidesX = overflowX !== 'visible' && !box.matches('.strip')
        const hidesY = overflowY === 'hidden' || overflowY === 'clip'
        if (overflowX !== 'visible' || overflowY !== 'visible') {
          // The first scrolling box is still checked itself, as isScrolled is set only afterwards.
          // Boxes further out no longer count.
          if (!isScrolled) {
            const lost = lines.some(
              (line) =>
                (hidesX && (line.right > area.right + SLACK || line.left < area.left - SLACK)) ||
                (hidesY && (line.bottom > area.bottom + 3 || line.top < area.top - 3)),
            )
            isCut ||= lost || (textOverflow === 'ellipsis' && box.scrollWidth > box.clientWidth + 1)
          }
          room = cut(room, area)
          isScrolled ||= ['auto', 'scroll'].includes(overflowX) || ['auto', 'scroll'].includes(overflowY)
        }
        // A fixed box is normally placed relative to the window, so the overflow of its ancestors
        // does not clip it.
        if (position === 'fixed') break
      }
      const areas = lines.map((line) => cut(line, room)).filter((area) => !isEmpty(area))
      // Tests only the centre of the area. The element found there may be an ancestor, a
      // descendant, or anything in the same box, such as a layer that a button draws over its
      // label.
      const isOnTop = ({ left, top, right, bottom }: Area) => {
        const hit = document.elementFromPoint((left + right) / 2, (top + bottom) / 2)
        return !!hit && (hit.contains(element) || element.contains(hit) || (!!hit.closest(BOXES) && hit.closest(BOXES) === element.closest(BOXES)))
      }
      const shown = areas.filter(isOnTop)
      if (!shown.length) continue

      // Logs and descriptions are left out of the texts, as they are not translated.
      if (!element.closest('pre, [data-index], .foreign')) texts.add(text)
      // Recorded before the check for foreign content, so such texts can still be reported as
      // overlapping, though not as cut off.
      seen.push({ text, element, areas: shown })
      if (element.closest(FOREIGN)) continue
      if (isCut) blame('cut', text)
      if (!isScrolled && lines.some((line) => exceeds(line, window_))) blame('outside the window', text)
      // The label of a field may exceed its box, as it overlaps the field's upper border.
      const box = element.matches('.v-field-label--floating') ? null : element.closest(BOXES)
      if (box && !isCut && !isScrolled && lines.some((line) => exceeds(line, box.getBoundingClientRect()))) blame('bursts its box', text)
    }

    seen.forEach((one, index) => {
      // Starts after the current text, so each pair is compared once.
      for (const other of seen.slice(index + 1)) {
        // Texts in different layers may lie over each other, as a dialog does over the page. Two
        // texts outside any layer both yield null and are compared.
        const isCovered = one.element.closest('.v-overlay__content') !== other.element.closest('.v-overlay__content')
        if (isCovered || one.element.contains(other.element) || other.element.contains(one.element)) continue
        const meet = one.areas.some((area) =>
          other.areas.some((next) => {
            // Slight contact is allowed: texts at 10–50 and 47–90 share a width of 3, which is not
            // yet an overlap.
            const { left, top, right, bottom } = cut(area, next)
            return right - left > 3 && bottom - top > 4
          }),
        )
        if (meet) blame('overlap', `${one.text} / ${other.text}`)
      }
    })

    const layers = [...document.querySelectorAll('.v-overlay--active > .v-overlay__content')]
    for (const control of document.querySelectorAll('button, input, a, [role=button]')) {
      const area = control.getBoundingClientRect()
      // The last active layer counts as the front one. While there is one, controls outside it are
      // skipped.
      const front = layers.at(-1)
      if (area.width < 2 || (front && !front.contains(control))) continue
      if (!control.checkVisibility({ opacityProperty: true, visibilityProperty: true })) continue
      const label = control.getAttribute('aria-label') ?? control.getAttribute('placeholder')
      if (label && !isEmpty(cut(area, window_))) texts.add(label.trim())
      // Nearest scrolling ancestor, or undefined. A control inside one may lie outside the window,
      // as it can be scrolled into view.
      const scroller = (() => {
        for (let box = control.parentElement; box && box !== document.body; box = box.parentElement) {
          if (/auto|scroll/.test(getComputedStyle(box).overflow)) return box
        }
      })()
      if (!scroller && exceeds(area, window_)) blame('outside the window', `button ${label ?? control.textContent!.trim()}`)
    }
    for (const layer of layers) {
      const area = layer.getBoundingClientRect()
      if (exceeds(area, window_)) blame('larger than the window', `a layer of ${Math.round(area.width)} × ${Math.round(area.height)}`)
    }
    // Results leave the browser as JSON-like data, which can't carry a Map or a Set, hence the
    // arrays.
    return { faults: [...faults.values()], texts: [...texts] }
  })
