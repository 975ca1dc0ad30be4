import type { ByteBuffer } from '../bytes/ByteBuffer.ts'

/** Matches what Java encodes differently from UTF-8: two bytes for the character 0, and three for each half of a surrogate pair. */
const JAVA_FORMS = /(\xc0\x80|\xed[\xa0-\xbf][\x80-\xbf])/

export function readUTF8(buffer: ByteBuffer): string {
  const length = buffer.readUint16()
  const start = buffer.offset
  buffer.skip(length)
  const bytes = Buffer.from(buffer.buffer, start, length)
  const text = bytes.toString()
  return text.includes('\ufffd') ? decodeJavaForms(bytes) : text
}

function decodeJavaForms(bytes: Buffer): string {
  const parts = bytes.toString('latin1').split(JAVA_FORMS)
  return parts.map((part, index) => (index % 2 === 1 ? decodeUnit(part) : Buffer.from(part, 'latin1').toString())).join('')
}

function decodeUnit(form: string): string {
  if (form.length === 2) return '\0'
  return String.fromCharCode(0xd000 | ((form.charCodeAt(1) & 0x3f) << 6) | (form.charCodeAt(2) & 0x3f))
}
