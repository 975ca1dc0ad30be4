/*
 * Keeps imports between subfolders of the same top folder pointing downwards, as an ESLint rule.
 * It takes the subfolder of the linted file and that of the imported one from their paths, and
 * compares their positions in the lists. Imports from another top folder are left alone.
 */
import { dirname, join, relative, resolve, sep } from 'node:path'

/** Subfolders of `runtime/` and `ui/`, from top to bottom. A file may only import from its own subfolder and those below. */
const WINGS = {
  runtime: ['app', 'windows', 'peers', 'modpacks', 'instances', 'game', 'market', 'resources', 'accounts', 'network', 'core', 'formats', 'files'],
  ui: [
    'build',
    'window',
    // Pages and their dialogs
    'home',
    'store',
    'me',
    'import',
    'instanceSettings',
    'create',
    'export',
    'server',
    'setup',
    'settings',
    'resourcePacks',
    'shaderPacks',
    'saves',
    'mods',
    'launchDialogs',
    'log',
    'feedback',
    'multiplayer',
    'apps',
    'account',
    'update',
    // Parts that several pages share
    'theme',
    'launch',
    'market',
    'content',
    'instance',
    // Basic parts of all pages
    'shell',
    'messages',
    'kit',
    'assets',
  ],
}

const root = resolve(import.meta.dirname, '../..')

export default {
  meta: {
    type: 'problem',
    schema: [],
    messages: {
      upwards: '{{house}}/{{from}} stands below {{house}}/{{to}} and must not know it. Move down what both need, or ask for it by its key.',
      unknown: '{{house}}/{{wing}} has no place in the order of the wings (scripts/lint/wings.js).',
    },
  },
  create(context) {
    const [house, from] = relative(root, context.filename).split(sep)
    const wings = WINGS[house]

    const check = ({ source }) => {
      // `export const a = 1` has no source, and `import(path)` has one that is not known before it
      // runs.
      if (typeof source?.value !== 'string') return
      const path = source.value.replace(/^#/, `${root}/`)
      // A path that neither began with "#" nor begins with a dot names a package.
      if (path === source.value && !path.startsWith('.')) return
      const [otherHouse, to] = relative(root, join(path.startsWith('.') ? dirname(context.filename) : '', path)).split(sep)
      // `runtime/files` is at 12 and `runtime/core` at 10, so an import of core from files is
      // refused. A target that is not listed has -1 and is refused as well.
      if (otherHouse === house && wings.indexOf(to) < wings.indexOf(from)) context.report({ node: source, messageId: 'upwards', data: { house, from, to } })
    }
    return {
      Program(node) {
        // An unlisted subfolder has position -1, below which nothing can be, so its imports would
        // all pass without this report.
        if (!wings.includes(from)) context.report({ node, messageId: 'unknown', data: { house, wing: from } })
      },
      ImportDeclaration: check,
      ImportExpression: check,
      TSImportType: check,
      ExportNamedDeclaration: check,
      ExportAllDeclaration: check,
    }
  },
}
