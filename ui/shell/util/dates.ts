import { useI18n } from 'vue-i18n'

type DateValue = Date | number | string
type DateOptions = Pick<Intl.DateTimeFormatOptions, 'dateStyle' | 'timeStyle'>

/** Units of time, in ms. */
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

/**
 * Cached date formats, by their options. Creating a format takes a hundred times longer than using it, which would slow down long
 * lists.
 */
const formats = new Map<string, Intl.DateTimeFormat>()

/** Formats a date in the language of the system. */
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

/** Converts a duration to the largest unit that it fills. Returns a text with two decimals, the number, and the unit. */
export function toDurationParts(milliseconds: number): [text: string, value: number, unit: TimeUnit] {
  const units = [TimeUnit.Day, TimeUnit.Hour, TimeUnit.Minute]
  const unit = units.find((unit) => milliseconds >= unit) ?? TimeUnit.Second
  const value = milliseconds / unit
  return [value.toFixed(2), value, unit]
}

export function useDateString() {
  const { t } = useI18n()

  /** Returns the age of a date within the last seven days, or else the formatted date. */
  function getDateString(date: DateValue, options?: DateOptions): string {
    const elapsed = Date.now() - new Date(date).getTime()
    // Clocks of other machines may be slightly ahead. A date further in the future comes from a wrong clock, and is written out.
    if (!(elapsed < WEEK && elapsed > -TimeUnit.Minute)) return getLocalDateString(date, options)
    const [, value, unit] = toDurationParts(Math.max(0, elapsed))
    const duration = Math.trunc(value)
    return t(`ago.${UNIT_NAMES[unit]}`, { duration }, duration)
  }
  return { getDateString }
}
