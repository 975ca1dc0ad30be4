import { isAscii } from 'node:buffer'
import iconv from 'iconv-lite'
import { detect } from 'jschardet'

/** Encodings that systems use for consoles and log files. With more candidates, short texts would be detected wrongly more often. */
const CANDIDATES =
  'ascii utf-8 utf-8-sig gb18030 big5hkscs cp932 euc_jis_2004 cp949 cp874 cp1250 cp1251 cp1252 cp1253 cp1254 cp1255 cp1256 ' +
  'cp1257 cp1258 koi8-r cp437 cp737 cp775 cp850 cp852 cp857 cp866'

const SAMPLE_SIZE = 512 * 128
const LINE_FEED = 0x0a
const ESCAPE = 0x1b
/** Code of "§" in single-byte encodings of Windows. The game's colour codes consist of "§" and one of `COLOUR_NAMES`. */
const COLOUR = 0xa7
const COLOUR_NAMES = Buffer.from('0123456789abcdefklmnor')

/** Detects the encoding of a text. Null if the bytes are the same in every encoding, as plain ASCII is. */
export function guessEncodingByBuffer(bytes: Uint8Array): string | null {
  // Colour codes are replaced, as they would falsify the detection.
  const lines = takeTellingLines(bytes)
  const isColour = (byte: number, index: number) => byte === COLOUR && !(lines[index - 1]! >= 0x80) && COLOUR_NAMES.includes(lines[index + 1]!)
  const sample = lines.map((byte, index) => (byte === ESCAPE || isColour(byte, index) ? 0x20 : byte))
  if (sample.length > 0 && isAscii(sample)) return 'cp1252'
  const encoding = sample.length > 0 && detect(sample, { detectEncodings: CANDIDATES.split(' ') }).encoding
  if (!encoding) return null
  const name = encoding.replace(/[^a-z0-9]/gi, '').toLowerCase()
  return { ibm866: 'cp866', big5: 'cp950' }[name] ?? name
}

/** An unknown encoding is read as UTF-8. */
export function decode(bytes: Uint8Array, encoding: string | null): string {
  const name = encoding === 'xmaccyrillic' ? 'maccyrillic' : (encoding ?? 'utf8')
  return iconv.decode(toBuffer(bytes), iconv.encodingExists(name) ? name : 'utf8')
}

/** Returns the first lines with non-ASCII characters. Most of a log is English, which would hide the language of the rest. */
function takeTellingLines(bytes: Uint8Array): Buffer {
  const lines: Uint8Array[] = []
  let size = 0
  for (let start = 0, end; start < bytes.length && size < SAMPLE_SIZE; start = end) {
    end = bytes.indexOf(LINE_FEED, start) + 1 || bytes.length
    const line = bytes.subarray(start, end)
    if (isAscii(line)) continue
    lines.push(line)
    size += line.length
  }
  return Buffer.concat(lines).subarray(0, SAMPLE_SIZE)
}

const toBuffer = (bytes: Uint8Array) => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength)
