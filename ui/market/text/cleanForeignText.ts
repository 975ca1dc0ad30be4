import DOMPurify from 'dompurify'
import { isInternetAddress } from '#shared/util/isInternetAddress'
import { tryParseUrl } from '#shared/util/tryParseUrl'

const purifier = DOMPurify(window)

/** Attributes by which a text reaches beyond itself: into the page's styles, its code and its focus, or to an address unseen. */
const FORBIDDEN_ATTRIBUTES = ['id', 'class', 'name', 'slot', 'part', 'tabindex', 'accesskey', 'contenteditable', 'draggable']
const UNSEEN_ADDRESSES = ['srcset', 'background', 'poster', 'usemap', 'popover', 'popovertarget']

purifier.addHook('afterSanitizeAttributes', (element) => {
  for (const name of ['href', 'src']) {
    if (element.hasAttribute(name) && !isInternetAddress(element.getAttribute(name)!)) element.removeAttribute(name)
  }
  // Styles may colour and align. What names an address, in whatever spelling, is not for them.
  if (/url|image|src|[\\@]/i.test(element.getAttribute('style') ?? '')) element.removeAttribute('style')
  if (element instanceof HTMLElement) {
    adaptColours(element)
    // It would lie over the links of others.
    element.style.removeProperty('position')
  }
  if (element.tagName === 'IMG') element.setAttribute('loading', 'lazy')
  if (element.tagName === 'A' && element.hasAttribute('href')) {
    element.setAttribute('target', 'browser')
    element.setAttribute('rel', 'noopener noreferrer')
  }
})

/**
 * Authors colour their texts for the ground of another site. Here a hue stays, as dark or light as can be read; greys and
 * grounds of their own would hide the text in one of the themes.
 */
function adaptColours(element: HTMLElement) {
  const { style } = element
  const hue = findHue(style.color || element.getAttribute('color') || '')
  element.removeAttribute('color')
  for (const name of ['color', 'background', '-webkit-text-fill-color']) style.removeProperty(name)
  if (hue) style.color = `oklch(from ${hue} clamp(var(--darkest), l, var(--lightest)) c h)`
}

/** It reads colours in every spelling. */
const brush = document.createElement('canvas').getContext('2d')!
/** Where the parts of a colour differ by no more, of 255, it looks like a grey. */
const GREY = 48

/** Gives a colour that is more than a shade of grey. */
function findHue(color: string): string | undefined {
  brush.fillStyle = 'black'
  brush.fillStyle = color
  const hue = brush.fillStyle
  const parts = hue.startsWith('#')
    ? hue.match(/\w\w/g)!.map((part) => parseInt(part, 16))
    : hue
        .match(/[\d.]+/g)!
        .slice(0, 3)
        .map(Number)
  return Math.max(...parts) - Math.min(...parts) > GREY ? hue : undefined
}

/** The page of a film, which its site shows only in other pages at the address that it is embedded by. */
const toPageOfFilm = (address: string) =>
  address.replace(/^https:\/\/(?:www\.)?youtube(?:-nocookie)?\.com\/embed\/(?!videoseries)([\w-]{11}).*$/, 'https://www.youtube.com/watch?v=$1')

/** Leaves of a text that was written elsewhere what can be read and looked at. Films become links to them, and spoilers can be opened. */
export function cleanForeignText(html: string): string {
  // Nothing in such a document runs or is fetched.
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  for (const film of body.querySelectorAll('iframe, video, audio, embed, object')) {
    const source = film.getAttribute('src') ?? film.querySelector('source')?.getAttribute('src') ?? ''
    const address = toPageOfFilm(tryParseUrl(source.replace(/^\/\//, 'https://'))?.href ?? '')
    const link = film.ownerDocument.createElement('a')
    link.href = address
    link.textContent = address
    film.replaceWith(link)
  }
  // Where they come from, a script opens them.
  for (const spoiler of body.querySelectorAll('.spoiler')) {
    const details = spoiler.ownerDocument.createElement('details')
    details.append(...spoiler.childNodes)
    spoiler.replaceWith(details)
  }
  // What was pasted from another editor often has such blanks alone, and would be broken within words.
  const text = body.innerHTML.replaceAll(/(?<=[\p{L}\p{N}\p{P}])&nbsp;(?=[\p{L}\p{N}])/gu, ' ')
  return purifier.sanitize(text, {
    USE_PROFILES: { html: true },
    FORBID_TAGS: ['style', 'form', 'input', 'button', 'select', 'textarea', 'option', 'fieldset', 'dialog', 'label', 'map', 'area'],
    FORBID_ATTR: [...FORBIDDEN_ATTRIBUTES, ...UNSEEN_ADDRESSES, 'bgcolor'],
    ALLOW_DATA_ATTR: false,
    ALLOW_ARIA_ATTR: false,
  })
}
