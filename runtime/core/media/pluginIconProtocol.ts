/*
 * Answers paths below `/icons/` on the host `launcher` with a PNG file from this folder, looked up
 * by a fixed table.
 */
import { join } from 'node:path'
import type { LauncherApp } from '../LauncherApp.ts'
import { answerWithFile } from './fileAnswer.ts'

const icons: Record<string, string> = {
  logoLight: 'light@256x256.png',
  logoDark: 'dark@256x256.png',
}

export function pluginIconProtocol(app: LauncherApp) {
  app.protocol.registerHandler('http', async (context) => {
    const { host, pathname } = context.request.url
    // Returning with the response untouched leaves the request to the other `http` handlers.
    if (host !== 'launcher' || !pathname.startsWith('/icons/')) return
    const icon = icons[pathname.slice('/icons/'.length)]
    if (icon) answerWithFile(context.response, join(import.meta.dirname, icon), 'image/png')
  })
}
