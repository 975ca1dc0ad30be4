/** Width and height of the cropped face, in pixels. */
const SIZE = 64

/** A skin is 8 heads wide. In its second row, the face is in column 1 and the layer above the face in column 5, counted from 0. */
const [HEADS, FACE, HAT] = [8, 1, 5]

/** Returns the face of a skin as a data URL, for use as an icon. */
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
