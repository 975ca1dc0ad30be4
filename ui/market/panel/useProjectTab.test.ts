/*
 * Checks that the open tab is remembered for each project id, and that a disabled or removed tab
 * gives way to the description.
 */
import { expect, test } from 'vitest'
import { ref } from 'vue'
import { useProjectTab } from './useProjectTab.ts'

test('a project opens at the tab where it was left, unless there is nothing in it', () => {
  const [id, tabs] = [ref('sodium'), ref([{ value: 'description' }, { value: 'gallery', disabled: false }])]
  const tab = useProjectTab(() => id.value, tabs)
  tab.value = 'gallery'
  const open = (project: string) => {
    id.value = project
    return tab.value
  }
  expect([open('lithium'), open('sodium')]).toEqual(['description', 'gallery'])
  // The project shown is sodium again, whose remembered tab is still the gallery; only the getter
  // falls back.
  tabs.value[1]!.disabled = true
  expect(tab.value).toBe('description')
  tabs.value = tabs.value.slice(0, 1)
  expect(tab.value).toBe('description')
})
