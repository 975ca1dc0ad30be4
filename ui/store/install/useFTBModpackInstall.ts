import type { InstanceUpstream } from '#shared/instances/InstanceUpstream'
import { makeUniqueName } from '#shared/instances/makeUniqueName'
import type { CachedFTBModpackVersion, FTBModpackManifest, FTBVersionManifest } from '#shared/market/ftb'
import { InstanceInstallServiceKey, InstanceServiceKey } from '#shared/services/keys'
import { getFTBInstanceConfig } from '../../instance/files/getFTBInstanceConfig.ts'
import { kInstanceVersion } from '../../instance/useInstanceVersion.ts'
import { useFTBCache } from '../../market/ftb.ts'
import { injection } from '../../shell/models/injection.ts'
import { kInstances } from '../../shell/models/useInstances.ts'
import { kJavaContext } from '../../shell/models/useJavaContext.ts'
import { useService } from '../../shell/services/useService.ts'
import { getFTBIcon } from '../StoreItem.ts'
import { useNewGame } from './useNewGame.ts'

export const toCachedVersion = (version: FTBVersionManifest, modpack: FTBModpackManifest): CachedFTBModpackVersion => ({
  ...version,
  iconUrl: getFTBIcon(modpack),
  projectName: modpack.name,
  authors: modpack.authors,
})

export function useFTBModpackInstall() {
  const { createInstance } = useService(InstanceServiceKey)
  const { installInstanceFiles } = useService(InstanceInstallServiceKey)
  const { remember } = useFTBCache()
  const { instances } = injection(kInstances)
  const { all: javas } = injection(kJavaContext)
  const { getVersionHeader } = injection(kInstanceVersion)
  const enter = useNewGame()

  async function installModpack(version: FTBVersionManifest, modpack: FTBModpackManifest) {
    const known = toCachedVersion(version, modpack)
    remember(known)
    const [config, files] = getFTBInstanceConfig(known, javas.value)
    const name = makeUniqueName(
      config.name,
      instances.value.map((instance) => instance.name),
    )
    const header = getVersionHeader(config.runtime, '')
    const path = await createInstance({ ...config, name, ...(header && { version: header.id }) })
    const upstream: InstanceUpstream = { type: 'ftb-modpack', id: modpack.id, versionId: version.id }
    void installInstanceFiles({ kind: 'new-game', path, upstream, files })
    await enter(path, config.runtime, header?.id)
  }
  return { installModpack }
}
