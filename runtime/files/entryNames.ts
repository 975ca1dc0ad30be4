import { isUtf8 } from 'node:buffer'
import { type Entry, getFileNameLowLevel } from 'yauzl'

const SAYS_UTF8 = 0x800
/** Beside a name in the encoding of a system, some programs write it in UTF-8. */
const UNICODE_NAME = 0x7075

/** What Windows has used for names in archives, by its language. */
const ENCODINGS = ['gb18030', 'big5', 'cp932', 'cp949', 'cp866', 'cp437', 'cp850']
/** What is less likely is chance. */
const MIN_CONFIDENCE = 0.025

/** Many programs write names in UTF-8 without saying so. What is valid UTF-8 by chance is hardly ever a word. */
export function getName({ generalPurposeBitFlag, fileNameRaw, extraFields }: Entry): string {
  const flags = isUtf8(fileNameRaw) ? generalPurposeBitFlag | SAYS_UTF8 : generalPurposeBitFlag
  return getFileNameLowLevel(flags, fileNameRaw, extraFields, false)
}

/** Reads the names that are in another encoding, which no archive tells. All of them together show it best. */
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
