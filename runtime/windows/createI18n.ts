/** Texts by name, in groups. A group may have a text of its own under the empty name. */
export interface MessageTable {
  [name: string]: string | MessageTable
}

/** Looks texts up in the table of the current language, and in the default one when that has no such text. */
export function createI18n(tables: Record<string, MessageTable>, defaultLocale: string) {
  let locale = defaultLocale

  return {
    locales: Object.keys(tables),
    get locale() {
      return locale
    },
    use(newLocale: string) {
      locale = newLocale
    },
    /** @param key the names on the way to the text, joined by dots */
    t(key: string, args: Record<string, unknown> = {}): string {
      let text = find(tables[locale], key) || find(tables[defaultLocale], key) || key
      for (const [name, value] of Object.entries(args)) text = text.replace(`{${name}}`, () => String(value))
      return text
    },
  }
}

function find(table: MessageTable | undefined, key: string): string | undefined {
  let entry: string | MessageTable | undefined = table
  for (const name of key.split('.')) {
    if (typeof entry !== 'object') return undefined
    entry = entry[name]
  }
  return typeof entry === 'object' ? (entry[''] as string | undefined) : entry
}
