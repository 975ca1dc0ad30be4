/** Leaves the place of a picture empty that cannot be had, where the browser would draw a sign of its own (see `look.css`). */
export function hideBrokenPictures() {
  const mark =
    (isBroken: boolean) =>
    ({ target }: Event) =>
      target instanceof HTMLImageElement && target.toggleAttribute('data-broken', isBroken)
  document.addEventListener('error', mark(true), true)
  document.addEventListener('load', mark(false), true)
}
