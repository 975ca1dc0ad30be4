import { computed, provide, shallowRef, type Ref } from 'vue'
import { TaskState } from '#shared/tasks/TaskState'
import { useFailureNotice } from '../../content/useFailureNotice.ts'
import type { ProjectFile } from '../../instance/content/ProjectFile.ts'
import { injection } from '../../shell/models/injection.ts'
import { kInstance } from '../../shell/models/useInstance.ts'
import { useTask } from '../../shell/tasks/useTask.ts'
import { kSelectedVersion, type ProjectVersion } from '../panel/ProjectDetail.ts'
import { useInstalledVersionState } from '../panel/useInstalledVersionState.ts'
import { useResetAfter3s } from '../panel/useResetAfter3s.ts'

export interface ProjectPanelEvents<File extends ProjectFile> {
  uninstall: [file: File]
  enable: [file: File]
  disable: [file: File]
}

type Emit<File extends ProjectFile> = <Event extends keyof ProjectPanelEvents<File>>(event: Event, ...args: ProjectPanelEvents<File>[Event]) => void

/**
 * Installs, enables, disables and deletes the selected version of a project. Only one installation runs at a time.
 * @param installed the instance's files of the project
 */
export function useProjectPanel<File extends ProjectFile>(selected: Ref<ProjectVersion | undefined>, installed: Ref<File[]>, emit: Emit<File>) {
  provide(kSelectedVersion, selected)

  const isSwitching = useResetAfter3s()
  const {
    file,
    enabled,
    installed: selectedInstalled,
  } = useInstalledVersionState(
    selected,
    installed,
    isSwitching,
    (file) => emit('enable', file),
    (file) => emit('disable', file),
  )

  const watchAction = useFailureNotice()
  const installing = shallowRef<string>()
  async function install(id: string, title: string, run: () => Promise<unknown>) {
    if (installing.value) return
    installing.value = id
    await watchAction(title, run())
    installing.value = undefined
  }

  const { path } = injection(kInstance)
  const { progress, total, status } = useTask((task) => task.path === 'installInstance' && task.param.instance === path.value)

  return {
    enabled,
    selectedInstalled,
    isBusy: computed(() => isSwitching.value || !!installing.value),
    installing,
    /** Progress of the installation, from 0 to 1. */
    progress: computed(() => (status.value === TaskState.Running && total.value > 0 ? progress.value / total.value : 0)),
    install,
    /** Deletes only the file of the selected version. Files of other versions may hold the user's data, such as worlds. */
    remove() {
      if (!file.value) return
      isSwitching.value = true
      emit('uninstall', file.value)
    },
  }
}
