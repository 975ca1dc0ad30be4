interface ForgeDownloadLink {
  /** Kind of the downloadable file, such as "installer", "universal" or "changelog". */
  name: string
  path: string
  /** MD5 of the file. Empty if the page does not show it. */
  md5: string
  /** SHA-1 of the file. Empty if the page does not show it. */
  sha1: string
}

const LINKS = ['installer', 'universal', 'changelog', 'mdk', 'source', 'launcher'] as const

export interface ForgeVersionEntry extends Partial<Record<(typeof LINKS)[number], ForgeDownloadLink>> {
  mcversion: string
  version: string
  /** Date of publication of this version of Forge, as the page shows it. Empty if there is none. */
  date: string
  type: 'recommended' | 'latest' | 'buggy' | 'common'
}

/** Reads the versions of Forge from the HTML of its download page. */
export function parseForgePage(html: string): ForgeVersionEntry[] {
  const page = new DOMParser().parseFromString(html, 'text/html')
  const mcversion = getText(page.querySelector('.elem-active'))
  const rows = page.querySelector('.download-list')?.querySelectorAll('tbody tr') ?? []
  return Array.from(rows, (row) => ({ mcversion, ...readVersion(row), date: getText(row.querySelector('.download-time')), ...readLinks(row) }))
}

const getText = (node: Node | null | undefined) => node?.textContent?.trim() ?? ''

function readVersion(row: Element): Pick<ForgeVersionEntry, 'version' | 'type'> {
  const cell = row.querySelector('.download-version')
  const mark = cell?.querySelector('i')?.classList
  if (!mark) return { version: getText(cell), type: 'common' }
  const marks = { 'promo-recommended': 'recommended', 'promo-latest': 'latest', 'fa-bug': 'buggy' } as const
  const type = Object.entries(marks).find(([name]) => mark.contains(name))?.[1] ?? 'common'
  // Read only the first text of the cell: a mark such as "latest" adds text of its own after the version.
  return { version: getText(cell!.firstChild), type }
}

function readLinks(row: Element) {
  const items = Array.from(row.querySelector('.download-links')?.children ?? []).filter(({ tagName }) => tagName === 'LI')
  const found = items.map(readLink).filter((link) => !!link)
  const links = Object.fromEntries(LINKS.map((name) => [name, found.find((link) => link.name === name)]))
  if (!links.installer && !links.universal) {
    throw new SyntaxError('Cannot parse forge web since it missing installer and universal jar info.')
  }
  return links
}

function readLink(item: Element): ForgeDownloadLink | undefined {
  const tooltip = item.querySelector('.info-tooltip')
  // Take the link to the file from the tooltip. The visible link leads to an advertisement first.
  const link = tooltip?.querySelector('a') ?? item.querySelector('.info-link') ?? item.querySelector('a')
  const path = link?.getAttribute('href')?.trim()
  if (!path) return undefined
  const name = /forge-.+-.+-(\w+)\.\w+/.exec(path)?.[1]
  if (!name) throw new SyntaxError(`Cannot determine name for forge url "${path}". Maybe the forge webisite changed?`)
  const texts = Array.from(tooltip?.childNodes ?? []).filter(({ nodeType }) => nodeType === Node.TEXT_NODE)
  const findDigest = (length: number) => getText(texts.find(({ textContent }) => new RegExp(`\\b[\\da-f]{${length}}\\b`, 'i').test(textContent!)))
  return { name, path, md5: findDigest(32), sha1: findDigest(40) }
}
