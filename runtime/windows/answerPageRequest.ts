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
 * Answers a request of a page in a window. Files of launcher pages come from `pageFolder`, all others from the protocol handlers
 * or else the network.
 */
export async function answerPageRequest(
  app: LauncherApp,
  pageFolder: string,
  { url: address, method, headers, body, isFromWindow, signal }: PageRequest,
): Promise<PageResponse> {
  const url = new URL(address)
  if (url.host === HOST) return readPageFile(pageFolder, url.pathname)
  // `pluginMarketRelay` would send these requests to the mod markets with the user's sign-in, which embedded pages must not use.
  if (!isFromWindow && findMarketAddress(url)) return { status: 403, headers: {} }

  const requestHeaders = withLowerCaseNames(headers)
  const userAgent = requestHeaders['user-agent'] ?? ''
  // Adds the launcher's user agent to requests of embedded pages and workers, which only send the browser's.
  if (!userAgent.includes(app.userAgent)) requestHeaders['user-agent'] = `${userAgent} ${app.userAgent}`.trim()
  const answer = await app.protocol.handle({ url, method, headers: requestHeaders, body, signal })
  const answerHeaders = withLowerCaseNames(answer.headers)
  // Without this header, embedded pages of other sites cannot read the user's pictures, or servers of the local network.
  if (isFromWindow || isInternetAddress(address)) answerHeaders['access-control-allow-origin'] = '*'
  return { ...answer, headers: answerHeaders }
}

/** Converts the names of HTTP headers to lower case: two spellings of the same name would send a header twice. */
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
