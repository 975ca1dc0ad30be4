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
  if (element.tagName === 'IMG') element.setAttribute('loading', 'lazy')
  if (element.tagName === 'A' && element.hasAttribute('href')) {
    element.setAttribute('target', 'browser')
    element.setAttribute('rel', 'noopener noreferrer')
  }
})

/** Leaves of a text that was written elsewhere what can be read and looked at. Films become links to them. */
export function cleanForeignText(html: string): string {
  // Nothing in such a document runs or is fetched.
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  for (const film of body.querySelectorAll('iframe, video, audio, embed, object')) {
    const source = film.getAttribute('src') ?? film.querySelector('source')?.getAttribute('src') ?? ''
    const address = tryParseUrl(source.replace(/^\/\//, 'https://'))?.href ?? ''
    const link = film.ownerDocument.createElement('a')
    link.href = address
    link.textContent = address
    film.replaceWith(link)
  }
  return purifier.sanitize(body.innerHTML, {
    USE_PROFILES: { html: true },
    FORBID_TAGS: ['style', 'form', 'input', 'button', 'select', 'textarea', 'option', 'fieldset', 'dialog', 'label', 'map', 'area'],
    FORBID_ATTR: [...FORBIDDEN_ATTRIBUTES, ...UNSEEN_ADDRESSES],
    ALLOW_DATA_ATTR: false,
    ALLOW_ARIA_ATTR: false,
  })
}
