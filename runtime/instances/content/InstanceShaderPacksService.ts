import { InstanceShaderPacksServiceKey } from '#shared/services/keys'
import { ExposeServiceKey } from '../../core/services/ExposeServiceKey.ts'
import type { FileSystem } from '../../formats/fileSystem/FileSystem.ts'
import { AbstractInstanceDomainService } from './AbstractInstanceDomainService.ts'

@ExposeServiceKey(InstanceShaderPacksServiceKey)
export class InstanceShaderPacksService extends AbstractInstanceDomainService {
  readonly domain = 'shaderpacks'
  protected override readonly wasShared = true

  /** Some shader packs have all their files in a folder within the pack. */
  protected canUse = async (files: FileSystem) => {
    const folders = ['', ...(await files.listFiles(''))].map((name) => files.join(name, 'shaders'))
    return (await Promise.all(folders.map((folder) => files.existsFile(folder)))).includes(true)
  }
}
