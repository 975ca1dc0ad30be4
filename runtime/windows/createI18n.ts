/** Texts by name, in nested groups. The empty name is the text of the group itself. */
export interface MessageTable {
  [name: string]: string | MessageTable
}

/** Translates the texts of the main process. Those that the current language lacks are taken from the default language. */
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
    /** @param key names of the groups and of the text, separated by dots */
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
