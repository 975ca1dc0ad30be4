import DOMPurify from 'dompurify'
import { isInternetAddress } from '#shared/util/isInternetAddress'
import { tryParseUrl } from '#shared/util/tryParseUrl'

const purifier = DOMPurify(window)

/**
 * Attributes that are removed from untrusted HTML, as they affect the page outside the text. `UNSEEN_ADDRESSES` load or open
 * something without a click on a link.
 */
const FORBIDDEN_ATTRIBUTES = ['id', 'class', 'name', 'slot', 'part', 'tabindex', 'accesskey', 'contenteditable', 'draggable']
const UNSEEN_ADDRESSES = ['srcset', 'background', 'poster', 'usemap', 'popover', 'popovertarget']

purifier.addHook('afterSanitizeAttributes', (element) => {
  for (const name of ['href', 'src']) {
    if (element.hasAttribute(name) && !isInternetAddress(element.getAttribute(name)!)) element.removeAttribute(name)
  }
  // Remove styles that contain a URL in any notation, as it would be loaded. Other styles may set colours and alignment.
  if (/url|image|src|[\\@]/i.test(element.getAttribute('style') ?? '')) element.removeAttribute('style')
  if (element instanceof HTMLElement) {
    adaptColours(element)
    // An element with a position of its own could cover other links.
    element.style.removeProperty('position')
  }
  if (element.tagName === 'IMG') element.setAttribute('loading', 'lazy')
  if (element.tagName === 'A' && element.hasAttribute('href')) {
    element.setAttribute('target', 'browser')
    element.setAttribute('rel', 'noopener noreferrer')
  }
})

/**
 * Adapts the colours of untrusted HTML, which the author has chosen for the background of another website. They get a readable
 * lightness. Greys and backgrounds are removed: they would hide the text in one of the themes.
 */
function adaptColours(element: HTMLElement) {
  const { style } = element
  const hue = findHue(style.color || element.getAttribute('color') || '')
  element.removeAttribute('color')
  for (const name of ['color', 'background', '-webkit-text-fill-color']) style.removeProperty(name)
  if (hue) style.color = `oklch(from ${hue} clamp(var(--darkest), l, var(--lightest)) c h)`
}

/** A canvas, used only to parse CSS colours. */
const brush = document.createElement('canvas').getContext('2d')!
/** Largest difference between red, green and blue (0 to 255) up to which a colour counts as grey. */
const GREY = 48

/** Returns a CSS colour with its numbers, or undefined when it is a shade of grey. */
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

/** Turns the URL of an embedded YouTube player, which does not work in a browser, into that of the video's page. */
const toPageOfFilm = (address: string) =>
  address.replace(/^https:\/\/(?:www\.)?youtube(?:-nocookie)?\.com\/embed\/(?!videoseries)([\w-]{11}).*$/, 'https://www.youtube.com/watch?v=$1')

/** Sanitizes untrusted HTML. Videos become links to them, and spoilers can be expanded. */
export function cleanForeignText(html: string): string {
  // A document from `DOMParser` runs no scripts and fetches nothing.
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  for (const film of body.querySelectorAll('iframe, video, audio, embed, object')) {
    const source = film.getAttribute('src') ?? film.querySelector('source')?.getAttribute('src') ?? ''
    const address = toPageOfFilm(tryParseUrl(source.replace(/^\/\//, 'https://'))?.href ?? '')
    const link = film.ownerDocument.createElement('a')
    link.href = address
    link.textContent = address
    film.replaceWith(link)
  }
  // Spoilers become elements that the browser expands, as the script that does so on the market's website is missing here.
  for (const spoiler of body.querySelectorAll('.spoiler')) {
    const details = spoiler.ownerDocument.createElement('details')
    details.append(...spoiler.childNodes)
    spoiler.replaceWith(details)
  }
  // Replace non-breaking spaces between words. Text from some editors has no others, so that lines would break within words.
  const text = body.innerHTML.replaceAll(/(?<=[\p{L}\p{N}\p{P}])&nbsp;(?=[\p{L}\p{N}])/gu, ' ')
  return purifier.sanitize(text, {
    USE_PROFILES: { html: true },
    FORBID_TAGS: ['style', 'form', 'input', 'button', 'select', 'textarea', 'option', 'fieldset', 'dialog', 'label', 'map', 'area'],
    FORBID_ATTR: [...FORBIDDEN_ATTRIBUTES, ...UNSEEN_ADDRESSES, 'bgcolor'],
    ALLOW_DATA_ATTR: false,
    ALLOW_ARIA_ATTR: false,
  })
}
