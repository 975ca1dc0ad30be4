import type { StyleValue } from 'vue'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import { compareNames } from '../../shell/util/compareNames.ts'

export interface FileNode {
  /** Name of the file or folder: the last part of its path. */
  name: string
  /** Path of the file or folder, relative to the instance folder, with "/" as separator. */
  path: string
  /** Size of the file, in bytes. 0 if it is unknown. */
  size: number
  /** Content of a folder. Missing for a file. */
  children?: FileNode[]
  data?: unknown
  /** URL of the icon, if the file is a mod with one. */
  avatar?: string
  style?: StyleValue
  modrinth?: boolean
  curseforge?: boolean
}

export interface FileRow {
  data: FileNode
  /** Number of folders around this row, by which it is indented. */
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

/** Puts files into their folders. Their order stays the same. */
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

/** Returns the rows of the tree from top to bottom, without the content of closed folders. */
export const listRows = (nodes: FileNode[], isOpen: (path: string) => boolean, depth = 0): FileRow[] =>
  nodes.flatMap((data) => [{ data, depth }, ...(data.children && isOpen(data.path) ? listRows(data.children, isOpen, depth + 1) : [])])

const listFiles = ({ children, ...node }: FileNode): FileNode[] => (children ? children.flatMap(listFiles) : [node])

/** Returns the folders in which all files are selected. */
export function listSelectedFolders(nodes: FileNode[], selected: ReadonlySet<string>): Set<string> {
  const folders = new Set<string>()
  const isSelected = ({ path, children }: FileNode): boolean => {
    if (!children) return selected.has(path)
    // Every folder has to be checked, so `every` must not stop the search.
    const isWhole = children.map(isSelected).every(Boolean)
    if (isWhole) folders.add(path)
    return isWhole
  }
  nodes.forEach(isSelected)
  return folders
}

/** Returns the folders that contain a selected file, at any depth. */
export function listFoldersOf(selected: string[]): Set<string> {
  const folders = new Set<string>()
  for (const path of selected) {
    for (let end = path.lastIndexOf('/'); end > 0; end = path.lastIndexOf('/', end - 1)) folders.add(path.slice(0, end))
  }
  return folders
}

/** Selects a file, or all files of a folder. If all of them are selected already, deselects them. */
export function toggleFiles(node: FileNode, selected: string[]): string[] {
  const paths = listFiles(node).map(({ path }) => path)
  const before = new Set(selected)
  if (paths.some((path) => !before.has(path))) return [...new Set([...selected, ...paths])]
  const removed = new Set(paths)
  return selected.filter((path) => !removed.has(path))
}
