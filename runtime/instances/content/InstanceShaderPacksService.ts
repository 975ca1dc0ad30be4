import { InstanceShaderPacksServiceKey } from '#shared/services/keys'
import { ExposeServiceKey } from '../../core/services/ExposeServiceKey.ts'
import { AbstractInstanceDomainService } from './AbstractInstanceDomainService.ts'

@ExposeServiceKey(InstanceShaderPacksServiceKey)
export class InstanceShaderPacksService extends AbstractInstanceDomainService {
  readonly domain = 'shaderpacks'
  protected override readonly wasShared = true
}
