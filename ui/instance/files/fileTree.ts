import type { StyleValue } from 'vue'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import { compareNames } from '../../shell/util/compareNames.ts'

/** A file or folder of an instance, as a tree shows it. */
export interface FileNode {
  /** The last part of the path. */
  name: string
  /** Relative to the instance folder, with "/" between folders. */
  path: string
  /** In bytes; 0 when nobody knows it. */
  size: number
  /** Of a folder; a file has none. */
  children?: FileNode[]
  data?: unknown
  /** The address of its picture. */
  avatar?: string
  /** How its name is written. */
  style?: StyleValue
  modrinth?: boolean
  curseforge?: boolean
}

/** A node that is to be seen. */
export interface FileRow {
  data: FileNode
  /** How many folders it lies in. */
  depth: number
}

export const createFileNode = ({ path, size, modrinth, curseforge }: InstanceFile): FileNode => ({
  name: path.slice(path.lastIndexOf('/') + 1),
  path,
  size: size ?? 0,
  modrinth: !!modrinth,
  curseforge: !!curseforge,
})

export const sortByPath = (files: FileNode[]) => files.toSorted((one, other) => compareNames(one.path, other.path))

/** Puts files into their folders, in the order in which they are given. */
export function buildFileTree(files: FileNode[]): FileNode[] {
  const root: FileNode[] = []
  const folders = new Map([['', root]])

  function getFolder(path: string): FileNode[] {
    const known = folders.get(path)
    if (known) return known
    const [parent, name] = splitPath(path)
    const children: FileNode[] = []
    getFolder(parent).push({ name, path, size: 0, children })
    folders.set(path, children)
    return children
  }
  for (const file of files) getFolder(splitPath(file.path)[0]).push(file)
  return root
}

function splitPath(path: string): [folder: string, name: string] {
  const end = path.lastIndexOf('/')
  return [path.slice(0, Math.max(end, 0)), path.slice(end + 1)]
}

/** The rows of the tree from top to bottom. What lies in a closed folder has none. */
export const listRows = (nodes: FileNode[], isOpen: (path: string) => boolean, depth = 0): FileRow[] =>
  nodes.flatMap((data) => [{ data, depth }, ...(data.children && isOpen(data.path) ? listRows(data.children, isOpen, depth + 1) : [])])

const listFiles = ({ children, ...node }: FileNode): FileNode[] => (children ? children.flatMap(listFiles) : [node])

/** The folders of which every file is selected. */
export function listSelectedFolders(nodes: FileNode[], selected: ReadonlySet<string>): Set<string> {
  const folders = new Set<string>()
  const isSelected = ({ path, children }: FileNode): boolean => {
    if (!children) return selected.has(path)
    // Each folder is looked at, also after one that is not selected.
    const isWhole = children.map(isSelected).every(Boolean)
    if (isWhole) folders.add(path)
    return isWhole
  }
  nodes.forEach(isSelected)
  return folders
}

/** The folders that hold a selected file at any depth. */
export function listFoldersOf(selected: string[]): Set<string> {
  const folders = new Set<string>()
  for (const path of selected) {
    for (let end = path.lastIndexOf('/'); end > 0; end = path.lastIndexOf('/', end - 1)) folders.add(path.slice(0, end))
  }
  return folders
}

/** Selects a file, or all files of a folder; or none of them, when all were selected. */
export function toggleFiles(node: FileNode, selected: string[]): string[] {
  const paths = listFiles(node).map(({ path }) => path)
  const before = new Set(selected)
  if (paths.some((path) => !before.has(path))) return [...new Set([...selected, ...paths])]
  const removed = new Set(paths)
  return selected.filter((path) => !removed.has(path))
}
