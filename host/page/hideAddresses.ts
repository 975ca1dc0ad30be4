/**
 * The browser shows in a corner of the window where the link under the pointer, or the one with the focus, leads. That of
 * the launcher's own pages means nothing to a user, so these links lose their address for as long. They go on as before:
 * the page follows them itself, and both Tab and Enter find them.
 */
export function hideAddresses() {
  const hide = (event: Event) => {
    const link = findLink(event)
    if (!link?.hasAttribute('href') || link.origin !== location.origin || link.target || link.hasAttribute('download')) return
    link.dataset.address = link.getAttribute('href')!
    // What has no address can otherwise not have the focus, nor the hand as its pointer.
    link.setAttribute('tabindex', `${link.tabIndex}`)
    link.role ??= 'link'
    link.style.cursor ||= 'pointer'
    link.removeAttribute('href')
  }
  const show = (link: HTMLAnchorElement) => {
    if (!link.dataset.address || link.matches(':hover, :focus')) return
    // The page may have given it another one since.
    if (!link.hasAttribute('href')) link.href = link.dataset.address
    delete link.dataset.address
  }
  for (const type of ['pointerover', 'focusin']) window.addEventListener(type, hide, { capture: true })
  const leave = (event: Event) => {
    const link = findLink(event)
    // The pointer may only have reached another part of it.
    if (link) setTimeout(show, 0, link)
  }
  for (const type of ['pointerout', 'focusout']) window.addEventListener(type, leave, { capture: true })
  window.addEventListener('keydown', (event) => {
    if (event.key === 'Enter' && !event.defaultPrevented && event.target instanceof HTMLElement && event.target.dataset.address) event.target.click()
  })
}

const findLink = (event: Event) => event.composedPath().find((node) => node instanceof HTMLAnchorElement)
