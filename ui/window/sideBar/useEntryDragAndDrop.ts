import { ref } from 'vue'
import { injection } from '../../shell/models/injection.ts'
import { kInstanceGroups } from './useInstanceGroups.ts'

/** Where an entry goes that is dropped in the side bar: before or after the entry under the pointer, or into a group with it. */
export type DropZone = 'before' | 'into' | 'after'

// Types of the dragged data. During the drag, the browser shows only the types, not the data.
const ENTRY = 'instance'
const GROUP = 'group'

interface DraggableEntry {
  id: string
  isGroup?: boolean
  /** Whether the entry is an instance in a group. Groups do not nest, so no other entry can be dropped into it. */
  isMember?: boolean
}

export function useEntryDragAndDrop(getEntry: () => DraggableEntry) {
  const { move, group } = injection(kInstanceGroups)
  /** Where another entry will go that is being dragged over this one. Undefined while there is none. */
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

  // "dragenter" counts, too: after a quick drop there was no "dragover" yet.
  const dragAndDrop = { draggable: true, onDragstart, onDragenter: onDragover, onDragover, onDragleave, onDrop }
  return { dropZone, dragAndDrop }
}

/**
 * @param offset distance of the pointer from the top of the entry, as a share of the entry's height
 * @param canEnter whether the dragged entry can be grouped with this one
 */
function getDropZone(offset: number, canEnter: boolean): DropZone {
  if (!canEnter) return offset < 0.5 ? 'before' : 'after'
  // The zone for "into" is above the middle of the entry, because its picture is above its name.
  if (offset < 0.2) return 'before'
  return offset > 0.7 ? 'after' : 'into'
}
