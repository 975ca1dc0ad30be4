import { markRaw, shallowReactive, type Ref } from 'vue'
import { useI18n } from 'vue-i18n'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { JavaRecord } from '#shared/java/JavaRecord'
import type { CachedFTBModpackVersion } from '#shared/market/ftb'
import type { ModpackInstanceConfig } from '#shared/modpacks/instanceConfigs'
import { waitModpackFiles } from '#shared/modpacks/waitModpackFiles'
import type { Resource } from '#shared/resources/Resource'
import { ModpackServiceKey } from '#shared/services/keys'
import type { PeerConnection } from '#shared/state/PeerState'
import { getFTBInstanceConfig } from '../../instance/files/getFTBInstanceConfig.ts'
import { useSharedManifest } from '../../multiplayer/useSharedManifest.ts'
import { useService } from '../../shell/services/useService.ts'
import { cropFace } from './cropFace.ts'
import { getInstanceConfigFromMetadata } from './getInstanceConfigFromMetadata.ts'

export interface InstanceTemplate {
  /** Unique id: the path of the modpack file, the ids of an FTB modpack and its version, or the id of the connection to a friend. */
  filePath: string
  name: string
  description?: string
  instance: ModpackInstanceConfig
  loadFiles(): Promise<InstanceFile[]>
}

export function useInstanceTemplates(javas: Ref<readonly JavaRecord[]>) {
  const { t } = useI18n()
  const { openModpack } = useService(ModpackServiceKey)
  const loadSharedManifest = useSharedManifest()

  function fromFile(file: Resource): InstanceTemplate[] {
    const config = getInstanceConfigFromMetadata(file)
    if (!config) return []
    const instance = { ...config, name: config.name || file.fileName.replace(/\.[^.]+$/, '') }
    let files: Promise<InstanceFile[]> | undefined
    async function open() {
      try {
        return await waitModpackFiles(await openModpack(file.path))
      } catch (error) {
        // Forget the failed attempt, so that the next click reads the modpack again.
        files = undefined
        throw error
      }
    }
    return [{ filePath: file.path, name: instance.name, instance, loadFiles: () => (files ??= open()) }]
  }

  function fromFTB(version: CachedFTBModpackVersion): InstanceTemplate {
    const [instance, files] = getFTBInstanceConfig(version, javas.value)
    return {
      filePath: `${version.parent}-${version.id}`,
      name: instance.name,
      description: t('instanceTemplate.ftb'),
      instance,
      loadFiles: async () => files,
    }
  }

  function fromPeer({ id, userInfo, sharing }: PeerConnection): InstanceTemplate[] {
    if (!sharing) return []
    const name = `${sharing.name || 'Instance'}@${userInfo.name}`
    const instance = shallowReactive({ ...sharing, name, icon: userInfo.avatar })
    // The player's whole skin is the icon until the face has been cropped, or if that fails.
    if (userInfo.avatar)
      cropFace(userInfo.avatar).then(
        (face) => (instance.icon = face),
        () => {},
      )
    return [{ filePath: id, name, description: '', instance, loadFiles: async () => (await loadSharedManifest(id)).files }]
  }

  /** Creates the templates as plain objects: Vue does not need to observe the thousands of files in them. */
  const getTemplates = (files: Resource[], peers: PeerConnection[], ftbVersions: CachedFTBModpackVersion[]) =>
    markRaw([...files.flatMap(fromFile), ...peers.flatMap(fromPeer), ...ftbVersions.map(fromFTB)])
  return { getTemplates }
}
