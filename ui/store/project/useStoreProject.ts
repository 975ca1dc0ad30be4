import { computed, type Ref } from 'vue'
import { useI18n } from 'vue-i18n'
import { useRouter } from 'vue-router'
import type { InstanceUpstream } from '#shared/instances/InstanceUpstream'
import { TaskState } from '#shared/tasks/TaskState'
import { useFailureNotice } from '../../content/useFailureNotice.ts'
import { kInstanceFiles } from '../../instance/useInstanceFiles.ts'
import type { InstanceChange } from '../../shell/dialogs/DialogParameters.ts'
import { useDialog } from '../../shell/dialogs/useDialog.ts'
import { injection } from '../../shell/models/injection.ts'
import { kInstances } from '../../shell/models/useInstances.ts'
import type { TaskRecord } from '../../shell/tasks/createTaskRecords.ts'
import { useTasks } from '../../shell/tasks/useTask.ts'
import { useOneAtATime } from '../../shell/util/useOneAtATime.ts'
import type { StoreProjectVersion } from './StoreProjectView.ts'

/**
 * What the pages of all markets do alike with a modpack and the games that were made of it.
 * @param versions the newest first
 * @param getVersion the version that a game was made of; nothing when it is from elsewhere
 * @param isDownload whether an operation fetches its file
 */
export function useStoreProject(
  versions: Ref<Pick<StoreProjectVersion, 'id'>[] | undefined>,
  getVersion: (upstream: InstanceUpstream) => string | number | undefined,
  isDownload: (task: TaskRecord) => boolean = () => false,
) {
  const { t } = useI18n()
  const router = useRouter()
  const { instances, selectedInstance } = injection(kInstances)
  const installed = computed(() => {
    const games = instances.value.filter(({ upstream }) => upstream && getVersion(upstream))
    return games.find(({ path }) => path === selectedInstance.value) ?? games[0]
  })
  const { instanceInstallStatus } = injection(kInstanceFiles)
  const isUnfinished = computed(() => {
    const { instance, pendingFileCount = 0 } = instanceInstallStatus.value ?? {}
    return instance === installed.value?.path && pendingFileCount > 0
  })
  const tasks = useTasks(
    (task) =>
      task.state === TaskState.Running &&
      (isDownload(task) || (task.path === 'installInstance' && !!installed.value && task.param.instance === installed.value.path)),
  )

  const { show: showChange } = useDialog('instance-install')
  const { isBusy: isInstalling, run: runOne } = useOneAtATime()
  const watchFailure = useFailureNotice()
  const install = (name: string, run: () => Promise<unknown>) => runOne(() => watchFailure(name, run()))

  async function open() {
    if (!installed.value) return
    selectedInstance.value = installed.value.path
    await router.push('/')
  }

  /** Nothing for the version that the game has, unless it is on its way to another: whoever cannot finish that can go back. */
  function getUpdateText({ id }: StoreProjectVersion): string | undefined {
    const current = installed.value && String(getVersion(installed.value.upstream!))
    if (current === id) return isUnfinished.value ? t('upstream.downgrade') : undefined
    if (!current) return undefined
    const findPosition = (wanted: string) => versions.value?.findIndex((version) => version.id === wanted) ?? -1
    const isOlder = findPosition(current) !== -1 && findPosition(id) > findPosition(current)
    return isOlder ? t('upstream.downgrade') : t('upstream.update')
  }

  /**
   * Brings the game to another version, once the user has seen what that changes.
   * @param fetchVersion gets the path of the game
   */
  async function update(name: string, fetchVersion: (instancePath: string) => Promise<InstanceChange>) {
    const path = installed.value?.path
    if (!path) return
    await install(name, async () => {
      const change = await fetchVersion(path)
      selectedInstance.value = path
      await router.push('/')
      showChange(change)
    })
  }

  return {
    installed: computed(() => !!installed.value),
    installing: computed(() => isInstalling.value || tasks.value.length > 0),
    install,
    open,
    getUpdateText,
    update,
  }
}
