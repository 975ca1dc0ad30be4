const STEP = 1024

/** Formats a number of bytes, such as "1.50MB". With an empty unit it formats any number, such as "1.50K". The smallest prefix is K. */
export function getFileSize(amount: number, unit = 'B', digits = 2): string {
  let size = Math.abs(amount) / STEP
  const prefixes = ['K', 'M', 'G']
  while (size > STEP && prefixes.length > 1) {
    size /= STEP
    prefixes.shift()
  }
  return size.toFixed(digits) + prefixes[0] + unit
}
