import { lstat, unlink } from 'node:fs/promises'
import { dirname } from 'node:path'
import { AnyError } from '#shared/exceptions/AnyError'
import type { Logger } from '../../../core/logs/Logger.ts'
import { isLinkTo, linkDirectory, replaceBy } from '../../../files/links.ts'
import { makeFolder } from '../../../files/makeFolder.ts'
import { exists, handleOnlyNotFound } from '../../../files/presence.ts'
import { rename } from '../../../files/rename.js'

/** Makes a folder available at the path `link`. A real folder at that path is renamed first. Errors are only logged. */
export async function linkFolder(folder: string, link: string, logger: Logger): Promise<void> {
  let stage = 'link'
  try {
    await makeFolder(folder)
    await makeFolder(dirname(link))
    const existing = await lstat(link).catch(handleOnlyNotFound)
    const isLink = existing?.isSymbolicLink()
    if (await isLinkTo(link, folder)) return
    if (existing) stage = isLink ? 'relink' : 'after move'
    await replaceBy(link, async (beside) => {
      // On a disk without support for links, this throws before anything is changed.
      await linkDirectory(folder, beside)
      if (isLink) await unlink(link)
      else if (existing) await rename(link, (await exists(`${link}.bk`)) ? `${link}${Date.now()}.bk` : `${link}.bk`)
    })
  } catch (cause) {
    logger.error(new AnyError('LaunchLinkError', `Fail to link ${link} to ${folder}`, { cause }, { stage }))
  }
}
