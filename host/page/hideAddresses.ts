/**
 * The browser shows the URL of the link under the pointer, or with the focus, in a corner of the window. Those of the launcher's
 * own pages mean nothing to users, so such links lose their `href` meanwhile. The page follows them itself, and the Tab and Enter
 * keys still work.
 */
export function hideAddresses() {
  const hide = (event: Event) => {
    const link = findLink(event)
    if (!link?.hasAttribute('href') || link.origin !== location.origin || link.target || link.hasAttribute('download')) return
    link.dataset.address = link.getAttribute('href')!
    // Without `href`, a link cannot get the focus and has no hand pointer.
    link.setAttribute('tabindex', `${link.tabIndex}`)
    link.role ??= 'link'
    link.style.cursor ||= 'pointer'
    link.removeAttribute('href')
  }
  const show = (link: HTMLAnchorElement) => {
    if (!link.dataset.address || link.matches(':hover, :focus')) return
    // The page may have set a new `href` while the old one was removed.
    if (!link.hasAttribute('href')) link.href = link.dataset.address
    delete link.dataset.address
  }
  for (const type of ['pointerover', 'focusin']) window.addEventListener(type, hide, { capture: true })
  const leave = (event: Event) => {
    const link = findLink(event)
    // The pointer may only have moved to another element within the link.
    if (link) setTimeout(show, 0, link)
  }
  for (const type of ['pointerout', 'focusout']) window.addEventListener(type, leave, { capture: true })
  window.addEventListener('keydown', (event) => {
    if (event.key === 'Enter' && !event.defaultPrevented && event.target instanceof HTMLElement && event.target.dataset.address) event.target.click()
  })
}

const findLink = (event: Event) => event.composedPath().find((node) => node instanceof HTMLAnchorElement)
