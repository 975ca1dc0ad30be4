import { open } from 'node:fs/promises'

/** Maximum number of JPEG segments to read in search of the one with the image's size. Programs write far fewer before it. */
const MAX_JPEG_PARTS = 1000

type Read = (position: number, length: number) => Promise<Buffer>

/**
 * Number of pixels in an image, read from its header; 0 for unknown formats.
 * @param picture its path or its bytes
 */
export async function countPixels(picture: string | Uint8Array): Promise<number> {
  if (typeof picture !== 'string') {
    return count(async (position, length) => Buffer.concat([picture.subarray(position, position + length)], length))
  }
  const file = await open(picture)
  try {
    return await count(async (position, length) => (await file.read(Buffer.alloc(length), 0, length, position)).buffer)
  } finally {
    await file.close()
  }
}

async function count(read: Read): Promise<number> {
  const head = await read(0, 30)
  return head.readUInt16BE(0) === 0xffd8 ? countInJpeg(read) : countByHead(head)
}

function countByHead(head: Buffer): number {
  const text = head.toString('latin1')
  if (text.startsWith('\x89PNG')) return head.readUInt32BE(16) * head.readUInt32BE(20)
  if (text.startsWith('GIF8')) return head.readUInt16LE(6) * head.readUInt16LE(8)
  if (text.startsWith('BM')) return Math.abs(head.readInt32LE(18) * head.readInt32LE(22))
  if (text.slice(8, 15) === 'WEBPVP8') return countInWebP(head, text[15]!)
  return 0
}

/** WebP has three formats with different headers: extended (X), lossless (L) and lossy. */
function countInWebP(head: Buffer, kind: string): number {
  if (kind === 'X') return (head.readUIntLE(24, 3) + 1) * (head.readUIntLE(27, 3) + 1)
  if (kind === 'L') return ((head.readUInt32LE(21) & 0x3fff) + 1) * (((head.readUInt32LE(21) >> 14) & 0x3fff) + 1)
  return (head.readUInt16LE(26) & 0x3fff) * (head.readUInt16LE(28) & 0x3fff)
}

async function countInJpeg(read: Read): Promise<number> {
  let position = 2
  for (let part = 0; part < MAX_JPEG_PARTS; part++) {
    const bytes = await read(position, 9)
    const marker = bytes[1]!
    const isFrame = marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker)
    if (isFrame) return bytes.readUInt16BE(5) * bytes.readUInt16BE(7)
    // Any number of 0xff bytes may precede a segment.
    position += marker === 0xff ? 1 : 2 + bytes.readUInt16BE(2)
  }
  return Infinity
}
