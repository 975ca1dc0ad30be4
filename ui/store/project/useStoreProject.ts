import { computed, ref } from 'vue'
import { useRouter } from 'vue-router'
import type { Instance } from '#shared/instances/Instance'
import { TaskState } from '#shared/tasks/TaskState'
import { useFailureNotice } from '../../content/useFailureNotice.ts'
import { injection } from '../../shell/injection.ts'
import { kInstances } from '../../shell/models/useInstances.ts'
import type { TaskRecord } from '../../shell/tasks/createTaskRecords.ts'
import { useTasks } from '../../shell/tasks/useTask.ts'

/**
 * What the pages of all markets do alike with a modpack and the games that were made of it.
 * @param isFromProject whether a game was made of it
 * @param isDownload whether an operation fetches its file
 */
export function useStoreProject(isFromProject: (instance: Instance) => boolean, isDownload: (task: TaskRecord) => boolean = () => false) {
  const router = useRouter()
  const { instances, selectedInstance } = injection(kInstances)
  const installed = computed(() => instances.value.find(isFromProject))
  const tasks = useTasks(
    (task) =>
      task.state === TaskState.Running &&
      (isDownload(task) || (task.path === 'installInstance' && !!installed.value && task.param.instance === installed.value.path)),
  )

  const isInstalling = ref(false)
  const watchFailure = useFailureNotice()
  async function install(name: string, run: () => Promise<unknown>) {
    if (isInstalling.value) return
    isInstalling.value = true
    await watchFailure(name, run())
    isInstalling.value = false
  }

  async function open() {
    if (!installed.value) return
    selectedInstance.value = installed.value.path
    await router.push('/')
  }
  return { installed: computed(() => !!installed.value), installing: computed(() => isInstalling.value || tasks.value.length > 0), install, open }
}
