import { ref } from 'vue'
import { injection } from '../../shell/models/injection.ts'
import { kInstanceGroups } from './useInstanceGroups.ts'

/** Where an entry goes that is dropped on another. */
export type DropZone = 'before' | 'into' | 'after'

// The kinds of data that a dragged entry carries. What it carries can be read only when it is dropped, its kinds always.
const ENTRY = 'instance'
const GROUP = 'group'

interface DraggableEntry {
  id: string
  isGroup?: boolean
  /** Whether it lies in a group, where nothing can be put into it. */
  isMember?: boolean
}

/** Lets the user drag an entry of the side bar, and drop others on it. `getEntry` is asked each time. */
export function useEntryDragAndDrop(getEntry: () => DraggableEntry) {
  const { move, group } = injection(kInstanceGroups)
  /** Where the entry that is over this one would go. */
  const dropZone = ref<DropZone>()

  function onDragstart(event: DragEvent) {
    const { id, isGroup } = getEntry()
    const data = event.dataTransfer!
    data.effectAllowed = 'move'
    data.setData(ENTRY, id)
    if (isGroup) data.setData(GROUP, id)
    const picture = (event.currentTarget as Element).querySelector('.picture')!
    data.setDragImage(picture, picture.clientWidth / 2, picture.clientHeight / 2)
  }

  function onDragover(event: DragEvent) {
    const { types } = event.dataTransfer!
    if (!types.includes(ENTRY)) return
    event.preventDefault()
    const { top, height } = (event.currentTarget as Element).getBoundingClientRect()
    dropZone.value = getDropZone((event.clientY - top) / height, !types.includes(GROUP) && !getEntry().isMember)
  }

  function onDragleave({ currentTarget, relatedTarget }: DragEvent) {
    if (!(currentTarget as Element).contains(relatedTarget as Element | null)) dropZone.value = undefined
  }

  function onDrop(event: DragEvent) {
    const zone = dropZone.value
    const dragged = event.dataTransfer!.getData(ENTRY)
    dropZone.value = undefined
    if (!zone || !dragged) return
    event.preventDefault()
    if (zone === 'into') group(dragged, getEntry().id)
    else move(dragged, getEntry().id, zone === 'before')
  }

  // Entering counts too: who lets go at once has not been over the entry yet.
  const dragAndDrop = { draggable: true, onDragstart, onDragenter: onDragover, onDragover, onDragleave, onDrop }
  return { dropZone, dragAndDrop }
}

/** @param offset of the pointer from the top of the entry, as a share of its height */
function getDropZone(offset: number, canEnter: boolean): DropZone {
  if (!canEnter) return offset < 0.5 ? 'before' : 'after'
  // The picture, on which players aim, has the name below it.
  if (offset < 0.2) return 'before'
  return offset > 0.7 ? 'after' : 'into'
}
