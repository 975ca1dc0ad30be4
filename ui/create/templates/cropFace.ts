/** In pixels. */
const SIZE = 64

/** Skins are 8 heads wide. The face is the second picture of the second row, and what covers it is the sixth. */
const [HEADS, FACE, HAT] = [8, 1, 5]

/** The face of a skin as a picture of its own, which can be the icon of a game. */
export async function cropFace(skin: string): Promise<string> {
  const image = Object.assign(new Image(), { crossOrigin: 'anonymous', src: skin })
  await image.decode()
  const head = image.width / HEADS
  const canvas = Object.assign(document.createElement('canvas'), { width: SIZE, height: SIZE })
  const context = canvas.getContext('2d')!
  context.imageSmoothingEnabled = false
  for (const column of [FACE, HAT]) context.drawImage(image, column * head, head, head, head, 0, 0, SIZE, SIZE)
  return canvas.toDataURL()
}
