import { useI18n } from 'vue-i18n'

type DateValue = Date | number | string
type DateOptions = Pick<Intl.DateTimeFormatOptions, 'dateStyle' | 'timeStyle'>

/** In milliseconds. */
export enum TimeUnit {
  Second = 1000,
  Minute = 60 * Second,
  Hour = 60 * Minute,
  Day = 24 * Hour,
}

const UNIT_NAMES = {
  [TimeUnit.Second]: 'second',
  [TimeUnit.Minute]: 'minute',
  [TimeUnit.Hour]: 'hour',
  [TimeUnit.Day]: 'day',
}

const WEEK = 7 * TimeUnit.Day

/** Making one takes a hundred times as long as using it, which lists with a date in each row would feel. */
const formats = new Map<string, Intl.DateTimeFormat>()

/** Writes a date as people do in the system's language. */
export function getLocalDateString(date: DateValue, options: DateOptions = {}): string {
  const key = `${options.dateStyle} ${options.timeStyle}`
  try {
    const format = formats.get(key) ?? new Intl.DateTimeFormat(undefined, options)
    formats.set(key, format)
    return format.format(new Date(date))
  } catch {
    return new Date(date).toLocaleString()
  }
}

/** Expresses a duration in the largest unit that it fills: as a text with two decimals, as a number, and the unit. */
export function toDurationParts(milliseconds: number): [text: string, value: number, unit: TimeUnit] {
  const units = [TimeUnit.Day, TimeUnit.Hour, TimeUnit.Minute]
  const unit = units.find((unit) => milliseconds >= unit) ?? TimeUnit.Second
  const value = milliseconds / unit
  return [value.toFixed(2), value, unit]
}

export function useDateString() {
  const { t } = useI18n()

  /** Says how long ago a date of the last seven days was, and writes any other date out. */
  function getDateString(date: DateValue, options?: DateOptions): string {
    const elapsed = Date.now() - new Date(date).getTime()
    // Other clocks may be a little ahead, and this one may have been set back.
    if (!(elapsed < WEEK && elapsed > -TimeUnit.Minute)) return getLocalDateString(date, options)
    const [, value, unit] = toDurationParts(Math.max(0, elapsed))
    const duration = Math.trunc(value)
    return t(`ago.${UNIT_NAMES[unit]}`, { duration }, duration)
  }
  return { getDateString }
}
