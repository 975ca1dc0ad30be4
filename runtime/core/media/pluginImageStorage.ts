/*
 * Creates the `ImageStorage` of the launcher's data folder, registers it for other parts, and
 * serves its pictures at `/image/` followed by their hash.
 */
import { join } from 'node:path'
import { exists } from '../../files/presence.ts'
import type { LauncherApp } from '../LauncherApp.ts'
import { answerWithPicture } from './fileAnswer.ts'
import { getImageType } from './getImageType.ts'
import { ImageStorage } from './ImageStorage.ts'

export function pluginImageStorage(app: LauncherApp) {
  const storage = new ImageStorage(join(app.appDataPath, 'resource-images'))
  app.registry.register(ImageStorage, storage)

  app.protocol.registerHandler('http', async (context) => {
    const { host, pathname } = context.request.url
    // The anchors admit exactly 40 lower-case hex digits, so no slash or dot of the URL gets into
    // `getPath`.
    const sha1 = /^\/image\/([0-9a-f]{40})$/.exec(pathname)?.[1]
    if (host !== 'launcher' || !sha1) return
    const path = storage.getPath(sha1)
    if (!(await exists(path))) {
      context.response.status = 404
      return
    }
    await answerWithPicture(context.response, path, await getImageType(path))
  })
}
