import { createHash } from 'node:crypto'
import { writeFile } from 'node:fs/promises'
import { AnyError } from '#shared/exceptions/AnyError'
import { tryParseUrl } from '#shared/util/tryParseUrl'
import type { LauncherApp } from '../core/LauncherApp.ts'
import { answerWithPicture } from '../core/media/fileAnswer.ts'
import { getImageType } from '../core/media/getImageType.ts'
import { ImageStorage } from '../core/media/ImageStorage.ts'
import { exists } from '../files/presence.ts'
import { InstanceService } from './InstanceService.ts'

/** Stores the icons that instances have from a market, for use offline. */
export async function pluginInstancePictures(app: LauncherApp) {
  // Get the service before any request, as each would otherwise wait until the user has chosen a folder for the games.
  const { state } = await app.registry.get(InstanceService)
  app.protocol.registerHandler('https', async ({ request, response }) => {
    const { href } = request.url
    // Skip requests for all other images quickly, as pages load hundreds of them.
    if (!state.instances.some(({ icon }) => icon.startsWith('https:') && tryParseUrl(icon)?.href === href)) return
    const images = await app.registry.get(ImageStorage)
    const path = images.getPath(createHash('sha1').update(href).digest('hex'))
    if (!(await exists(path))) {
      const answer = await app.fetch(href, { signal: request.signal })
      const picture = new Uint8Array(await answer.arrayBuffer())
      await images.write(path, async (beside) => {
        await writeFile(beside, picture)
        if (!answer.ok || !(await getImageType(beside))) throw new AnyError('NoImageError', `There is no picture at ${href}`)
      })
    }
    await answerWithPicture(response, path, await getImageType(path))
  })
}
