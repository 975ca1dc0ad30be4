import { ref, shallowRef, watch, computed, type Ref } from 'vue'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import { TaskState } from '#shared/tasks/TaskState'
import type { ModFile } from '../../instance/mods/ModFile.ts'
import { useDialog } from '../../shell/dialogs/useDialog.ts'
import { useErrorHandler } from '../../shell/notifications/useExceptionHandlers.ts'
import { useTasks } from '../../shell/tasks/useTask.ts'
import { createId } from '../../shell/util/createId.ts'

export function useFileProposal(instancePath: Ref<string>, onInstalled: () => void) {
  const { show } = useDialog('instance-install')
  /**
   * Id of the changes to the instance's mods that the user was last asked to confirm. Their installation and its errors contain
   * the same id.
   */
  const id = ref('')
  const error = shallowRef<unknown>()

  const tasks = useTasks(({ path, param }) => path === 'installInstance' && !!id.value && param.operationId === id.value)
  const state = computed(() => tasks.value[0]?.state)
  watch(state, (state) => state === TaskState.Succeed && onInstalled())
  useErrorHandler((failure) => {
    if (!id.value || failure?.instanceInstallErrorId !== id.value) return false
    error.value = failure
    return true
  })
  // Forget a running installation when the user selects another instance: it does not concern that one.
  watch(instancePath, () => {
    id.value = ''
    error.value = undefined
  })

  function propose(oldFiles: InstanceFile[], files: InstanceFile[]) {
    id.value = createId()
    error.value = undefined
    show({ type: 'updates', instancePath: instancePath.value, oldFiles, files, id: id.value })
  }

  return { propose, error, installing: computed(() => state.value === TaskState.Running || state.value === TaskState.Paused) }
}

export const toInstanceFile = ({ fileName, hash, size, modrinth, curseforge }: ModFile): InstanceFile => ({
  path: `mods/${fileName}`,
  hashes: { sha1: hash },
  size,
  modrinth,
  curseforge,
})
