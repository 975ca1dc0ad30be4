import { DomUtils, parseDocument } from 'htmlparser2'
import { AnyError } from '#shared/exceptions/AnyError'
import { AnswerError } from '#shared/network/readJson'
import { OPTIFINE } from '#shared/network/services'
import type { OptifineVersion } from '#shared/services/InstallService'

type Element = ReturnType<typeof DomUtils.getElementsByTagName>[number]
type Page = ReturnType<typeof parseDocument>

interface Group {
  mcversion: string
  rows: Element[]
}

interface OptifineDownloadEntry extends OptifineVersion {
  /** Version of Forge that works with this OptiFine, or "" if OptiFine's page names none. */
  forge: string
  downloadUrl: string
}

/** User agent of a browser, as OptiFine's site refuses other programs. */
const BROWSER = 'Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/129.0.0.0 Safari/537.36'
/** Timeout for a page of OptiFine's site, in ms. */
const TIMEOUT = 30_000

export async function readOptifineDownloads(send: typeof fetch): Promise<OptifineDownloadEntry[]> {
  const [block] = findByClass(await readPage(send, '/downloads'), 'downloads')
  if (!block) throw new AnyError('OptifineInstallError', `${OPTIFINE}/downloads shows no downloads`)
  // On OptiFine's page, the newest versions come first, under one heading. Older ones follow in their own element, with a heading
  // for each game version.
  const newest: Group = { mcversion: '', rows: [] }
  const older: Group[] = []
  for (const child of getElements(block)) {
    if (child.name === 'h2') newest.mcversion = readHeading(child)
    else if (!child.attribs.id?.startsWith('all')) newest.rows.push(...findRows(child))
    else readOlder(child, older)
  }
  return [newest, ...older].flatMap(({ mcversion, rows }) => rows.map((row) => readRow(row, mcversion)).filter((entry) => entry !== undefined))
}

function readOlder(container: Element, groups: Group[]) {
  const first = groups.length
  for (const child of getElements(container)) {
    if (child.name === 'h2') groups.push({ mcversion: readHeading(child), rows: [] })
    else if (groups.length > first) groups.at(-1)!.rows.push(...findRows(child))
  }
}

/** Download URLs expire, so the current one is read from the version's own page. */
export async function readOptifineDownloadUrl(send: typeof fetch, version: OptifineVersion): Promise<string> {
  const path = `/adloadx?f=${encodeURIComponent(`OptiFine_${getOptifineFullVersion(version)}.jar`)}`
  const [button] = findByClass(await readPage(send, path), 'downloadButton')
  const href = button && DomUtils.getElementsByTagName('a', button)[0]?.attribs.href
  const url = new URL(href ?? '', OPTIFINE)
  // The downloaded jar is run, so it may only come from OptiFine's own host.
  if (href && url.protocol === 'https:' && url.host === new URL(OPTIFINE).host) return url.href
  throw new AnyError('OptifineInstallError', `${OPTIFINE}${path} offers no download`)
}

/** Returns a name such as "1.20.1_HD_U_I6". OptiFine's site and the mirror write 1.8 and 1.9 as "1.8.0" and "1.9.0". */
export const getOptifineFullVersion = ({ mcversion, type, patch }: OptifineVersion) =>
  `${/^1\.[89]$/.test(mcversion) ? `${mcversion}.0` : mcversion}_${type}_${patch}`

async function readPage(send: typeof fetch, path: string): Promise<Page> {
  const response = await send(OPTIFINE + path, { headers: { 'user-agent': BROWSER }, signal: AbortSignal.timeout(TIMEOUT) })
  if (!response.ok) throw new AnswerError(`${OPTIFINE}${path} answers with ${response.status}`, OPTIFINE, response.status)
  return parseDocument(await response.text())
}

const getElements = (parent: Element) => parent.children.filter((child): child is Element => 'attribs' in child)
const findByClass = (parent: Element | Page, name: string) => DomUtils.getElementsByClassName((names) => !!names?.split(/\s+/).includes(name), parent)
const getText = (element?: Element) => (element ? DomUtils.textContent(element).trim() : '')
const readHeading = (heading: Element) => getText(heading).replace('Minecraft ', '')

function findRows(element: Element): Element[] {
  const table = element.name === 'table' ? element : element.name === 'div' && DomUtils.getElementsByTagName('table', element)[0]
  return table ? DomUtils.getElementsByTagName('tr', table) : []
}

function readRow(row: Element, mcversion: string): OptifineDownloadEntry | undefined {
  const [title, forge, mirror] = ['colFile', 'colForge', 'colMirror'].map((name) => findByClass(row, name)[0])
  const [edition, release, ...patch] = getText(title).replace('OptiFine ', '').split(' ')
  if (!edition || !release) return undefined
  return {
    mcversion,
    type: `${edition}_${release}`,
    patch: patch.join('_'),
    forge: getText(forge).slice('Forge '.length),
    downloadUrl: (mirror && DomUtils.getElementsByTagName('a', mirror)[0]?.attribs.href) ?? '',
  }
}
