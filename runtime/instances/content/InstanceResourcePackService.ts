import { InstanceResourcePacksServiceKey } from '#shared/services/keys'
import { ExposeServiceKey } from '../../core/services/ExposeServiceKey.ts'
import type { FileSystem } from '../../formats/fileSystem/FileSystem.ts'
import { AbstractInstanceDomainService } from './AbstractInstanceDomainService.ts'

@ExposeServiceKey(InstanceResourcePacksServiceKey)
export class InstanceResourcePackService extends AbstractInstanceDomainService {
  readonly domain = 'resourcepacks'
  protected override readonly wasShared = true
  protected canUse = (files: FileSystem) => files.existsFile('pack.mcmeta')
}
