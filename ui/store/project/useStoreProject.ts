import { computed, onScopeDispose, type Ref } from 'vue'
import { useI18n } from 'vue-i18n'
import { useRoute, useRouter } from 'vue-router'
import type { InstanceUpstream } from '#shared/instances/InstanceUpstream'
import { TaskState } from '#shared/tasks/TaskState'
import { useFailureNotice } from '../../content/useFailureNotice.ts'
import { kInstanceFiles } from '../../instance/useInstanceFiles.ts'
import type { InstanceChange } from '../../shell/dialogs/DialogParameters.ts'
import { useDialog } from '../../shell/dialogs/useDialog.ts'
import { kShowingDialog } from '../../shell/dialogs/useShowingDialogState.ts'
import { injection } from '../../shell/models/injection.ts'
import { kInstances } from '../../shell/models/useInstances.ts'
import { useNotifier } from '../../shell/notifications/useNotifier.ts'
import type { TaskRecord } from '../../shell/tasks/createTaskRecords.ts'
import { useTasks } from '../../shell/tasks/useTask.ts'
import { useOneAtATime } from '../../shell/util/useOneAtATime.ts'
import type { StoreGameUpdate, StoreProjectGame, StoreProjectVersion } from './StoreProjectView.ts'

/**
 * Common part of the markets' modpack pages: installs the modpack, and updates the instances that were made from it.
 * @param versions versions of the modpack, newest first
 * @param getVersion returns the version from which an instance was made, or nothing if it does not come from this modpack
 * @param isDownload whether a task downloads the file of this modpack
 */
export function useStoreProject(
  versions: Ref<Pick<StoreProjectVersion, 'id'>[] | undefined>,
  getVersion: (upstream: InstanceUpstream) => string | number | undefined,
  isDownload: (task: TaskRecord) => boolean,
) {
  const { t } = useI18n()
  const route = useRoute()
  const router = useRouter()
  const { instances, selectedInstance } = injection(kInstances)
  /** The instance that the user has come to upgrade, or else all instances of the modpack. */
  const games = computed((): StoreProjectGame[] => {
    const all = instances.value.flatMap(({ path, name, upstream }) => {
      const version = upstream && getVersion(upstream)
      return version ? [{ path, name, version: String(version), isWanted: path === route.query.game }] : []
    })
    const wanted = all.filter(({ isWanted }) => isWanted)
    return wanted.length ? wanted : all
  })
  const { pendingFileCount } = injection(kInstanceFiles)
  const tasks = useTasks(
    (task) =>
      task.state === TaskState.Running &&
      (isDownload(task) || (task.path === 'installInstance' && games.value.some(({ path }) => path === task.param.instance))),
  )

  const { show: showChange } = useDialog('instance-install')
  const { isBusy: isInstalling, run: runOne } = useOneAtATime()
  const watchFailure = useFailureNotice()
  const install = (name: string, run: () => Promise<unknown>) => runOne(() => watchFailure(name, run()))

  async function open(path: string) {
    selectedInstance.value = path
    await router.push('/')
  }

  /** Returns the instances that can be changed to a version. One that already has it is included only if an update to another is unfinished. */
  function getUpdates({ id }: StoreProjectVersion): StoreGameUpdate[] {
    const findPosition = (wanted: string) => versions.value?.findIndex((version) => version.id === wanted) ?? -1
    return games.value.flatMap(({ path, name, version: current }) => {
      const isOnItsWay = path === selectedInstance.value && pendingFileCount.value > 0
      if (current === id && !isOnItsWay) return []
      const isOlder = current === id || (findPosition(current) !== -1 && findPosition(id) > findPosition(current))
      return [{ path, name, text: t(isOlder ? 'upstream.downgrade' : 'upstream.update') }]
    })
  }

  const { notify } = useNotifier()
  let isAway = false
  onScopeDispose(() => (isAway = true))

  const { isOccupied } = injection(kShowingDialog)
  /** Shows what another version would change in an instance, and then installs it. If the user is busy by then, a notification offers that. */
  const update = (name: string, fetchVersion: () => Promise<InstanceChange>) =>
    install(name, async () => {
      const change = await fetchVersion()
      const propose = async () => {
        await open(change.instancePath)
        showChange(change)
      }
      if (!isAway && !isOccupied.value) return propose()
      notify({
        level: 'info',
        title: t('instanceUpdate.title'),
        body: name,
        more: () => void propose(),
        isLasting: true,
        isOutdated: () => !instances.value.some(({ path }) => path === change.instancePath),
      })
    })

  return {
    games,
    installing: computed(() => isInstalling.value || tasks.value.length > 0),
    install,
    open,
    getUpdates,
    update,
  }
}
