import { ref, shallowReactive, shallowRef } from 'vue'
import type { TaskAddedPayload, TaskBatch, TaskChangedPayload, TaskError, TaskPayload } from '#shared/tasks/taskPayloads'
import { TaskState } from '#shared/tasks/TaskState'

export interface TaskRecord {
  /** Id of the record. Unique among all tasks and their parts. */
  readonly id: string
  /** Id of the task, shared by all its parts. */
  readonly taskId: string
  /** Key of the task's translated name. `param` has the values of its placeholders. */
  readonly path: string
  readonly param: Record<string, unknown>
  time: Date
  /** File or URL that the task is working on, or the reason why it failed. */
  message: string | TaskError
  state: TaskState
  progress: number
  /** Value of `progress` when the task is complete. -1 while it is unknown. */
  total: number
  /** Whether the task is waiting for the network. */
  isOffline: boolean
  readonly isOperable: boolean
  readonly parentId?: number
  /** Parts of this task. Vue does not observe the list, as there can be thousands: `childCount` changes when it grows. */
  readonly rawChildren: TaskRecord[]
  childCount: number
}

export function createTaskRecords() {
  /** Tasks without their parts, newest first. */
  const tasks = shallowRef<TaskRecord[]>([])
  /** Number of bytes downloaded since a component has last set this to 0, to measure the speed. */
  const throughput = ref(0)
  /** Tasks and their parts, by the id of the task and then by the number of the part. */
  const trees = new Map<string, Map<number, TaskRecord>>()

  function add(payload: TaskAddedPayload): TaskRecord | undefined {
    const { uuid, id, parentId } = payload
    const tree = trees.get(uuid) ?? new Map<number, TaskRecord>()
    if (tree.has(id)) {
      console.warn(`Skip for duplicated task ${uuid}@${id} ${payload.path}`)
      return undefined
    }
    const record = createRecord(payload)
    trees.set(uuid, tree.set(id, record))
    const parent = parentId === undefined ? undefined : tree.get(parentId)
    if (parent) parent.childCount = parent.rawChildren.push(record)
    return record
  }

  function change({ uuid, id, time, state, progress, total, isOffline, from, to, error, chunkSize }: TaskChangedPayload) {
    const record = trees.get(uuid)?.get(id)
    if (!record) return
    record.state = state ?? record.state
    record.progress = progress ?? record.progress
    record.total = total ?? record.total
    record.isOffline = isOffline ?? record.isOffline
    record.time = new Date(time)
    record.message = error ? Object.freeze(error) : from || to || record.message
    // Count downloaded bytes only once: only the download itself has a URL, and the tasks above it report the same bytes again.
    // Copied or unpacked bytes do not count.
    if (isAddress(from)) throughput.value += chunkSize ?? 0
  }

  return {
    tasks,
    throughput,
    /** Adds the tasks that were already running when the window subscribed. */
    load(snapshot: TaskPayload[]) {
      tasks.value = snapshot.map(add).filter((record) => !!record)
    },
    apply({ adds, updates }: TaskBatch) {
      const roots = adds.map(add).filter((record) => record && record.parentId === undefined) as TaskRecord[]
      if (roots.length) tasks.value = [...roots.reverse(), ...tasks.value]
      updates.forEach(change)
    },
    /** Removes successful and cancelled tasks. Failed ones stay, so that the user does not miss them. */
    clear() {
      const isDone = ({ state }: TaskRecord) => state === TaskState.Succeed || state === TaskState.Cancelled
      for (const { taskId } of tasks.value.filter(isDone)) trees.delete(taskId)
      tasks.value = tasks.value.filter((task) => !isDone(task))
    },
  }
}

const isAddress = (source = '') => /^(https?|peer):/.test(source)

function createRecord(payload: TaskAddedPayload & Partial<TaskPayload>): TaskRecord {
  const { uuid, id, parentId, path, param, isOperable, time, error, from, to, state, progress, total, isOffline = false } = payload
  return shallowReactive({
    id: `${uuid}@${id}`,
    taskId: uuid,
    path,
    param,
    isOperable,
    time: new Date(time),
    message: error ? Object.freeze(error) : (from ?? to ?? ''),
    state: state ?? TaskState.Running,
    progress: progress ?? 0,
    total: total ?? -1,
    isOffline,
    parentId,
    rawChildren: [],
    childCount: 0,
  })
}
