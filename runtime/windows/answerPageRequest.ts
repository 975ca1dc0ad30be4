import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { extname } from 'node:path'
import type { PageRequest, PageResponse } from '#host/DesktopHost'
import { isInternetAddress } from '#shared/util/isInternetAddress'
import type { LauncherApp } from '../core/LauncherApp.ts'
import { resolveInside } from '../files/resolveInside.ts'
import { findMarketAddress } from '../market/marketAddresses.ts'
import { HOST } from './internalPages.ts'

const CONTENT_TYPES: Record<string, string> = {
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.html': 'text/html',
  '.json': 'application/json',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.ico': 'image/x-icon',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
  '.ttf': 'font/ttf',
  '.webp': 'image/webp',
}

/**
 * Answers what the pages of all windows ask of http and https addresses: the launcher's own pages from their folder,
 * everything else by way of the launcher's routes, which end in the network.
 */
export async function answerPageRequest(
  app: LauncherApp,
  pageFolder: string,
  { url: address, method, headers, body, isFromWindow, signal }: PageRequest,
): Promise<PageResponse> {
  const url = new URL(address)
  if (url.host === HOST) return readPageFile(pageFolder, url.pathname)
  // The markets would take what an embedded page asks for a wish of the user who is signed in there.
  if (!isFromWindow && findMarketAddress(url)) return { status: 403, headers: {} }

  const requestHeaders = withLowerCaseNames(headers)
  const userAgent = requestHeaders['user-agent'] ?? ''
  // The page of a window names the launcher itself; what it embeds, and its workers, name only the browser.
  if (!userAgent.includes(app.userAgent)) requestHeaders['user-agent'] = `${userAgent} ${app.userAgent}`.trim()
  const answer = await app.protocol.handle({ url, method, headers: requestHeaders, body, signal })
  const answerHeaders = withLowerCaseNames(answer.headers)
  // A page of another site that is embedded must not read the user's pictures, nor what only this machine can reach.
  if (isFromWindow || isInternetAddress(address)) answerHeaders['access-control-allow-origin'] = '*'
  return { ...answer, headers: answerHeaders }
}

/** Names of headers may be written in any case, and must not appear twice. */
function withLowerCaseNames(headers: Record<string, string>): Record<string, string> {
  return Object.fromEntries(Object.entries(headers).map(([name, value]) => [name.toLowerCase(), value]))
}

async function readPageFile(folder: string, path: string): Promise<PageResponse> {
  const file = resolveInside(folder, `.${decodeURIComponent(path)}`)
  const isFile = await stat(file).then(
    (stats) => stats.isFile(),
    () => false,
  )
  if (!isFile) return { status: 404, headers: {} }
  return { status: 200, headers: { 'content-type': CONTENT_TYPES[extname(file)] ?? '' }, body: createReadStream(file) }
}
