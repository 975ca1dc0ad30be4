import { computed, provide, ref, shallowRef, toRef, watch } from 'vue'
import { TaskState } from '#shared/tasks/TaskState'
import { kSelectedVersion, type ProjectDependency, type ProjectVersion } from '../../content/detail/ProjectDetail.ts'
import { useInstalledVersionState } from '../../content/detail/useInstalledVersionState.ts'
import { useResetAfter3s } from '../../content/detail/useResetAfter3s.ts'
import type { ProjectEntry } from '../../content/ProjectEntry.ts'
import type { ProjectFile } from '../../content/ProjectFile.ts'
import { useFailureNotice } from '../../content/useFailureNotice.ts'
import { injection } from '../../shell/injection.ts'
import { kInstance } from '../../shell/models/useInstance.ts'
import { useTask } from '../../shell/tasks/useTask.ts'

/** What the panels of both markets are given by a page. Make a new panel for each project. */
export interface ProjectPanelProps<File extends ProjectFile> {
  /** What the list knows of the project already. */
  entry?: ProjectEntry<File>
  /** The files of the project that the instance has. */
  installed: File[]
  /** All files of the page's kind that the instance has. */
  allFiles: File[]
  /** The version of the game that the user looks for; empty for any. */
  gameVersion: string
  /** The mod loader that the user looks for. */
  loader?: string
  /** The project is being upgraded. */
  updating?: boolean
}

export interface ProjectPanelEvents<File extends ProjectFile> {
  uninstall: [files: File[]]
  enable: [file: File]
  disable: [file: File]
}

type Emit<File extends ProjectFile> = <Event extends keyof ProjectPanelEvents<File>>(event: Event, ...args: ProjectPanelEvents<File>[Event]) => void

/** What the panels of both markets do alike: they follow the selected version, and install one thing at a time. */
export function useProjectPanel<File extends ProjectFile>(props: ProjectPanelProps<File>, emit: Emit<File>) {
  const selected = ref<ProjectVersion>()
  provide(kSelectedVersion, selected)

  const isSwitching = useResetAfter3s()
  watch(() => props.installed, () => (isSwitching.value = false))
  const { enabled, installed: selectedInstalled } = useInstalledVersionState(
    selected,
    toRef(() => props.installed),
    isSwitching,
    (file) => emit('enable', file),
    (file) => emit('disable', file),
  )

  const watchAction = useFailureNotice()
  /** The id of the project that is being installed. */
  const installing = shallowRef<string>()
  async function install(id: string, title: string, run: () => Promise<unknown>) {
    if (installing.value) return
    installing.value = id
    await watchAction(title, run())
    installing.value = undefined
  }

  const { path } = injection(kInstance)
  const { progress, total, status } = useTask((task) => task.path === 'installInstance' && task.param.instance === path.value)
  const fraction = computed(() => (status.value === TaskState.Running && total.value > 0 ? progress.value / total.value : 0))

  return {
    /** Stays the same while the record of the version is made anew, so that lists can be made with it. */
    selectedId: computed(() => selected.value?.id),
    enabled,
    selectedInstalled,
    updating: computed(() => isSwitching.value || !!installing.value || !!props.updating),
    install,
    remove() {
      isSwitching.value = true
      emit('uninstall', props.installed)
    },
    /** @param is tells what of a project and its version a file is */
    getDependencyState(id: string, is: (file: File) => { project: boolean; version: boolean }): Pick<ProjectDependency, 'installedVersion' | 'installedDifferentVersion' | 'progress'> {
      return {
        installedVersion: props.allFiles.find((file) => is(file).version)?.version,
        installedDifferentVersion: props.allFiles.find((file) => is(file).project && !is(file).version)?.version,
        progress: installing.value === id ? fraction.value : -1,
      }
    },
  }
}
