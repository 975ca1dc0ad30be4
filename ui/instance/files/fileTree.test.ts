/*
 * Checks the file tree on one small set of paths: which rows are visible, and how selecting a
 * folder affects its files. The files are sorted before the tree is built, since building keeps
 * their order.
 */
import { expect, test } from 'vitest'
import { buildFileTree, createFileNode, listFoldersOf, listRows, listSelectedFolders, sortByPath, toggleFiles } from './fileTree.ts'

const paths = ['mods/a.jar', 'modsextra/x.jar', 'options.txt', 'config/b.toml', 'config/deep/er/c.toml']
const tree = buildFileTree(sortByPath(paths.map((path) => createFileNode({ path, hashes: {} }))))
/**
 * Indents each name by one space per folder around it, so the expected lists show the depth.
 */
const show = (...open: string[]) => listRows(tree, (path) => open.includes(path)).map(({ data, depth }) => ' '.repeat(depth) + data.name)

test('files stand in their folders, which open one by one', () => {
  expect(show()).toEqual(['config', 'mods', 'modsextra', 'options.txt'])
  // "config/deep/er" stays closed, so c.toml is missing.
  expect(show('config', 'config/deep', 'mods/er')).toEqual(['config', ' b.toml', ' deep', '  er', 'mods', 'modsextra', 'options.txt'])
})

test('a folder is selected with all that lies in it', () => {
  const [config, mods] = tree
  const all = toggleFiles(config!, ['options.txt'])
  expect(all).toEqual(['options.txt', 'config/b.toml', 'config/deep/er/c.toml'])
  // Inner folders come first, as a folder is added after its content has been checked.
  expect([...listSelectedFolders(tree, new Set(all))]).toEqual(['config/deep/er', 'config/deep', 'config'])
  expect(toggleFiles(config!, all)).toEqual(['options.txt'])
  // "modsextra" only begins like "mods" and must keep its selection.
  expect(toggleFiles(mods!, ['mods/a.jar', 'modsextra/x.jar'])).toEqual(['modsextra/x.jar'])
  // b.toml is not selected, so "config" is not whole, but it does contain a selected file.
  expect([...listSelectedFolders(tree, new Set(['config/deep/er/c.toml']))]).toEqual(['config/deep/er', 'config/deep'])
  expect([...listFoldersOf(['config/deep/er/c.toml', 'options.txt'])]).toEqual(['config/deep/er', 'config/deep', 'config'])
})
