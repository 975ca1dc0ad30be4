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

/** One file of OptiFine's downloads page. */
interface OptifineDownloadEntry extends OptifineVersion {
  /** The version of Forge that it goes with, "" when the page tells none. */
  forge: string
  downloadUrl: string
}

/** The site answers people only. */
const BROWSER = 'Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/129.0.0.0 Safari/537.36'
/** For a page that is needed to go on. */
const TIMEOUT = 30_000

/** Every version that OptiFine offers. */
export async function readOptifineDownloads(send: typeof fetch): Promise<OptifineDownloadEntry[]> {
  const [block] = findByClass(await readPage(send, '/downloads'), 'downloads')
  if (!block) throw new AnyError('OptifineInstallError', `${OPTIFINE}/downloads shows no downloads`)
  // What is new comes first, under one heading. A part of its own has all that is older, with a heading for each game.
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

/** Where the file of a version can be had just now. Its own page tells, since such addresses last only for a while. */
export async function readOptifineDownloadUrl(send: typeof fetch, version: OptifineVersion): Promise<string> {
  const path = `/adloadx?f=${encodeURIComponent(`OptiFine_${getOptifineFullVersion(version)}.jar`)}`
  const [button] = findByClass(await readPage(send, path), 'downloadButton')
  const href = button && DomUtils.getElementsByTagName('a', button)[0]?.attribs.href
  const url = new URL(href ?? '', OPTIFINE)
  // What comes from there will be run.
  if (href && url.protocol === 'https:' && url.host === new URL(OPTIFINE).host) return url.href
  throw new AnyError('OptifineInstallError', `${OPTIFINE}${path} offers no download`)
}

/** Such as "1.20.1_HD_U_I6". The site and the mirror write the first versions for these two games with one more number. */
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
