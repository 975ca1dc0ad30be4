import { lstat, mkdir, readlink, rename, unlink } from 'node:fs/promises'
import { dirname, resolve } from 'node:path'
import { AnyError } from '#shared/exceptions/AnyError'
import type { Logger } from '../../../core/logs/Logger.ts'
import { linkDirectory } from '../../../files/links.ts'
import { exists, handleOnlyNotFound } from '../../../files/presence.ts'

/** Makes `link` lead to `folder`. A real folder in its place is kept under another name. A failure is only logged. */
export async function linkFolder(folder: string, link: string, logger: Logger): Promise<void> {
  let stage = 'link'
  try {
    await mkdir(folder, { recursive: true })
    await mkdir(dirname(link), { recursive: true })
    const existing = await lstat(link).catch(handleOnlyNotFound)
    if (existing?.isSymbolicLink()) {
      if (resolve(dirname(link), await readlink(link)) === resolve(folder)) return
      stage = 'relink'
      await unlink(link)
    } else if (existing) {
      stage = 'after move'
      await rename(link, (await exists(`${link}.bk`)) ? `${link}${Date.now()}.bk` : `${link}.bk`)
    }
    await linkDirectory(folder, link)
  } catch (cause) {
    logger.error(new AnyError('LaunchLinkError', `Fail to link ${link} to ${folder}`, { cause }, { stage }))
  }
}
