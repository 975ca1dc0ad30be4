import { join } from 'node:path'
import { decodePercents } from '#shared/util/decodePercents'
import { getMimeType } from '../../files/getMimeType.ts'
import { exists } from '../../files/presence.ts'
import { isInside } from '../../files/resolveInside.ts'
import type { LauncherApp } from '../LauncherApp.ts'
import type { ProtocolContext } from '../protocol/LauncherProtocolHandler.ts'
import { answerWithFile, answerWithPicture } from './fileAnswer.ts'

const INLINE_PNG = 'image/png;base64,'

/** Serves the user's images, videos and sounds to pages, and the files of themes. */
export function pluginMediaProtocol(app: LauncherApp) {
  const themes = join(app.appDataPath, 'themes')

  app.protocol.registerHandler('http', async (context) => {
    const { host, pathname, searchParams } = context.request.url
    if (host !== 'launcher') return
    if (pathname.startsWith('/media')) {
      const path = normalise(searchParams.get('path') ?? '')
      // Some pages encode the path twice. But a "%" may also be part of the file's name.
      const file = (await exists(path)) ? path : decodePercents(path)
      await answerWithMedia(context, file, /^(image|video|audio)\//)
    } else if (pathname.startsWith('/theme-media')) {
      const file = join(themes, decodePercents(normalise(pathname.slice('/theme-media'.length))))
      await answerWithMedia(context, isInside(themes, file) ? file : undefined, /^(image|video|audio|font)\//)
    }
  })

  app.protocol.registerHandler('data', ({ request, response }) => {
    if (!request.url.pathname.startsWith(INLINE_PNG)) return
    response.status = 200
    response.body = Buffer.from(request.url.pathname.slice(INLINE_PNG.length), 'base64')
  })
}

async function answerWithMedia(context: ProtocolContext, file: string | undefined, allowedTypes: RegExp) {
  const type = file ? await getMimeType(file).catch(() => undefined) : undefined
  if (!type || !allowedTypes.test(type)) context.response.status = 404
  else if (type.startsWith('image/')) await answerWithPicture(context.response, file!, type)
  else answerWithFile(context.response, file!, type)
}

/** Removes the slash that URLs have before a drive letter or an absolute path. */
function normalise(path: string): string {
  return process.platform === 'win32' ? path.replace(/^\//, '') : path.replace(/^\/\//, '/')
}
