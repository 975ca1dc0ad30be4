import { ref, shallowReactive, shallowRef } from 'vue'
import type { TaskAddedPayload, TaskBatch, TaskChangedPayload, TaskError, TaskPayload } from '#shared/tasks/taskPayloads'
import { TaskState } from '#shared/tasks/TaskState'

/** A long operation of the main process, or a part of one, as pages show it. */
export interface TaskRecord {
  /** Unique among all tasks. */
  readonly id: string
  /** The tree that the task belongs to. */
  readonly taskId: string
  /** The key of the message that names the task, and its arguments. */
  readonly path: string
  readonly param: Record<string, unknown>
  /** When the task changed last. */
  time: Date
  /** What it works on, or why it failed. */
  message: string | TaskError
  state: TaskState
  progress: number
  /** -1 until it is known. */
  total: number
  /** Whether it waits for the network. */
  isOffline: boolean
  /** Whether it can be paused and cancelled. */
  readonly isOperable: boolean
  readonly parentId?: number
  /** The list itself is not observed, because there can be thousands: `childCount` tells that it grew. */
  readonly rawChildren: TaskRecord[]
  childCount: number
}

/** The window's copy of the main process's tasks. */
export function createTaskRecords() {
  /** The root of each tree, the newest first. */
  const tasks = shallowRef<TaskRecord[]>([])
  /** How many bytes were downloaded since someone last set it to 0. */
  const throughput = ref(0)
  /** Every known task: by its tree, then by its number in the tree. */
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
    // All tasks above a download tell the same bytes again, and what is copied or unpacked does not come over the line.
    if (isAddress(from)) throughput.value += chunkSize ?? 0
  }

  return {
    tasks,
    throughput,
    /** Takes over the tasks that were running when the window asked for them. */
    load(snapshot: TaskPayload[]) {
      tasks.value = snapshot.map(add).filter((record) => !!record)
    },
    apply({ adds, updates }: TaskBatch) {
      const roots = adds.map(add).filter((record) => record && record.parentId === undefined) as TaskRecord[]
      if (roots.length) tasks.value = [...roots.reverse(), ...tasks.value]
      updates.forEach(change)
    },
    /** Forgets the tasks that have succeeded or were cancelled. Failed ones stay, so that nobody misses them. */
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
