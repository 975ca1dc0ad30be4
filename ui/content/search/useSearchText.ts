import { watchDebounced } from '@vueuse/core'
import { computed, ref } from 'vue'
import { injection } from '../../shell/models/injection.ts'
import { useQueryString } from '../../shell/page/useQueryString.ts'
import { kSearchModel } from '../useSearchModel.ts'

/** Text of the search field: a keyword, or "@" and the id of a project, which opens that project. */
export function useSearchText() {
  const { keyword } = injection(kSearchModel)
  const selectedId = useQueryString('id')
  const isReference = (text: string) => text.startsWith('@')
  /** Text that begins with "@". It is not searched for, as it may become an id. */
  const reference = ref(isReference(keyword.value) ? keyword.value : undefined)

  watchDebounced(
    reference,
    (text) => {
      if (text === undefined) return
      const id = getProjectReference(text.slice(1))
      if (id) selectedId.value = id
      else keyword.value = text.slice(1)
    },
    { debounce: 500, immediate: true },
  )
  return computed({
    get: () => reference.value ?? keyword.value,
    set(text) {
      reference.value = isReference(text) ? text : undefined
      if (!isReference(text)) keyword.value = text
    },
  })
}

/** Adds the market to the id of a project. CurseForge's ids are numbers, and Modrinth's have eight letters and digits. */
export function getProjectReference(id: string): string | undefined {
  if (/^\d{1,9}$/.test(id)) return `curseforge:${id}`
  return /^[0-9A-Za-z]{8}$/.test(id) ? `modrinth:${id}` : undefined
}
