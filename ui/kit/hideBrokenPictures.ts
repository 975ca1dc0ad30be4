/** Marks pictures that fail to load, so that `look.css` hides the browser's icon for broken pictures. */
export function hideBrokenPictures() {
  const mark =
    (isBroken: boolean) =>
    ({ target }: Event) =>
      target instanceof HTMLImageElement && target.toggleAttribute('data-broken', isBroken)
  document.addEventListener('error', mark(true), true)
  document.addEventListener('load', mark(false), true)
}
