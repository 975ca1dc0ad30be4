import { computed, inject, provide, type InjectionKey, type Ref } from 'vue'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import { kInstanceMods } from '../mods/useInstanceMods.ts'
import { buildFileTree, createFileNode, sortByPath, type FileNode } from './fileTree.ts'

/** The files and folders at the top. */
export const kInstanceFileNodes: InjectionKey<Ref<FileNode[]>> = Symbol('InstanceFileNode')

/** Makes nodes of files. The mods of the selected instance have their icons. */
export function useInstanceFileNodes(files: Ref<InstanceFile[]>) {
  const mods = inject(kInstanceMods, undefined)
  return computed(() =>
    files.value.map((file) => {
      const node = createFileNode(file)
      return { ...node, avatar: mods?.modsIconsMap.value[node.name] || undefined }
    }),
  )
}

/** Gives the tree below the calling component its files. */
export function useInstanceFileTree(files: Ref<FileNode[]>) {
  const leaves = computed(() => sortByPath(files.value))
  const nodes = computed(() => buildFileTree(leaves.value))
  provide(kInstanceFileNodes, nodes)
  return { nodes, leaves }
}
