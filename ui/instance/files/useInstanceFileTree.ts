import { computed, inject, provide, type InjectionKey, type Ref } from 'vue'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import { kInstanceMods } from '../mods/useInstanceMods.ts'
import { buildFileTree, createFileNode, sortByPath, type FileNode } from './fileTree.ts'

/** Key under which a tree of instance files gets its files and folders at the top level. */
export const kInstanceFileNodes: InjectionKey<Ref<FileNode[]>> = Symbol('InstanceFileNode')

/** Creates the tree's nodes for files of an instance. Mods of the selected instance have their icons. */
export function useInstanceFileNodes(files: Ref<InstanceFile[]>) {
  const mods = inject(kInstanceMods, undefined)
  return computed(() =>
    files.value.map((file) => {
      const node = createFileNode(file)
      return { ...node, avatar: mods?.modsIconsMap.value[node.name] || undefined }
    }),
  )
}

export function useInstanceFileTree(files: Ref<FileNode[]>) {
  const leaves = computed(() => sortByPath(files.value))
  const nodes = computed(() => buildFileTree(leaves.value))
  provide(kInstanceFileNodes, nodes)
  return { nodes, leaves }
}
