import { isUtf8 } from 'node:buffer'
import { type Entry, getFileNameLowLevel } from 'yauzl'

const SAYS_UTF8 = 0x800
/** Id of the field in which some programs store an entry's name in UTF-8, in addition to the system's encoding. */
const UNICODE_NAME = 0x7075

/** Encodings that Windows has used for names in archives, depending on its language. */
const ENCODINGS = ['gb18030', 'big5', 'cp932', 'cp949', 'cp866', 'cp437', 'cp850']
/** Minimum confidence, from 0 to 1, with which the encoding of an archive's names has to be detected. */
const MIN_CONFIDENCE = 0.025

/** Reads the name of an archive's entry. Many programs write UTF-8 without saying so, and other names are hardly ever valid UTF-8. */
export function getName({ generalPurposeBitFlag, fileNameRaw, extraFields }: Entry): string {
  const flags = isUtf8(fileNameRaw) ? generalPurposeBitFlag | SAYS_UTF8 : generalPurposeBitFlag
  return getFileNameLowLevel(flags, fileNameRaw, extraFields, false)
}

/** Decodes names that are not in UTF-8. Archives do not tell the encoding, so it is detected from all names together. */
export async function decodeNames(entries: Entry[]): Promise<void> {
  const unclear = entries.filter(
    ({ generalPurposeBitFlag, fileNameRaw, extraFields }) =>
      !(generalPurposeBitFlag & SAYS_UTF8) && !isUtf8(fileNameRaw) && !extraFields.some(({ id }) => id === UNICODE_NAME),
  )
  if (unclear.length === 0) return
  const [{ detect }, { default: iconv }] = await Promise.all([import('jschardet'), import('iconv-lite')])
  const sample = Buffer.concat(unclear.flatMap(({ fileNameRaw }) => [fileNameRaw, Buffer.from('\n')]))
  const { encoding, confidence } = detect(sample, { detectEncodings: ENCODINGS })
  if (!encoding || confidence < MIN_CONFIDENCE) return
  for (const entry of unclear) entry.fileName = iconv.decode(entry.fileNameRaw, encoding)
}
