const STEP = 1024

/** Writes an amount as at least thousands, such as "1.50MB". With an empty unit it serves for any number, such as "1.50K". */
export function getFileSize(amount: number, unit = 'B', digits = 2): string {
  let size = Math.abs(amount) / STEP
  const prefixes = ['K', 'M', 'G']
  while (size > STEP && prefixes.length > 1) {
    size /= STEP
    prefixes.shift()
  }
  return size.toFixed(digits) + prefixes[0] + unit
}
