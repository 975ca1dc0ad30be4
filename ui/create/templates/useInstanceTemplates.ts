import { markRaw, type Ref } from 'vue'
import { useI18n } from 'vue-i18n'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { JavaRecord } from '#shared/java/JavaRecord'
import type { ModpackInstanceConfig } from '#shared/modpacks/instanceConfigs'
import { waitModpackFiles } from '#shared/modpacks/waitModpackFiles'
import type { Resource } from '#shared/resources/Resource'
import { ModpackServiceKey } from '#shared/services/keys'
import type { CachedFTBModpackVersion } from '../../market/ftb.ts'
import { useService } from '../../shell/services/useService.ts'
import { getFTBInstanceConfig } from './getFTBInstanceConfig.ts'
import { getInstanceConfigFromMetadata } from './getInstanceConfigFromMetadata.ts'

/** A game to make a new one after. */
export interface InstanceTemplate {
  /** Tells templates apart: the path of the modpack file, or the modpack and its version. */
  filePath: string
  name: string
  description?: string
  instance: ModpackInstanceConfig
  loadFiles(): Promise<InstanceFile[]>
  type?: 'ftb'
}

/** Makes templates of the modpacks that the user has. Other players' games come with the way to them. */
export function useInstanceTemplates(javas: Ref<readonly JavaRecord[]>) {
  const { t } = useI18n()
  const { openModpack } = useService(ModpackServiceKey)

  function fromFile(file: Resource): InstanceTemplate[] {
    const instance = getInstanceConfigFromMetadata(file)
    if (!instance) return []
    const open = async () => waitModpackFiles(await openModpack(file.path))
    let files: Promise<InstanceFile[]> | undefined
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
      type: 'ftb',
    }
  }

  /** Thousands of files need not be observed. */
  const getTemplates = (files: Resource[], ftbVersions: CachedFTBModpackVersion[]) =>
    markRaw([...files.flatMap(fromFile), ...ftbVersions.map(fromFTB)])
  return { getTemplates }
}
