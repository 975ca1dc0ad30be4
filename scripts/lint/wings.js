import { dirname, join, relative, resolve, sep } from 'node:path'

/** The folders of runtime/ from the top. Each stands on those below it and knows nothing of those above. */
const WINGS = [
  'app',
  'windows',
  'peers',
  'modpacks',
  'instances',
  'game',
  'market',
  'resources',
  'accounts',
  'network',
  'core',
  'formats',
  'files',
]

const root = resolve(import.meta.dirname, '../..')

/** The wing that a file lies in, or nothing for files of other folders. */
function getWing(file) {
  const [folder, wing] = relative(root, file).split(sep)
  return folder === 'runtime' ? wing : undefined
}

export default {
  meta: {
    type: 'problem',
    schema: [],
    messages: {
      upwards: 'runtime/{{from}}/ stands below runtime/{{to}}/ and must not know it. Ask for what you need by its key.',
      unknown: 'runtime/{{wing}}/ has no place in the order of the wings (scripts/lint/wings.js).',
    },
  },
  create(context) {
    const from = getWing(context.filename)
    if (!from) return {}

    const check = ({ source }) => {
      if (typeof source?.value !== 'string') return
      const path = source.value.replace(/^#/, `${root}/`)
      if (path === source.value && !path.startsWith('.')) return
      const to = getWing(join(path.startsWith('.') ? dirname(context.filename) : '', path))
      if (to && WINGS.indexOf(to) < WINGS.indexOf(from)) context.report({ node: source, messageId: 'upwards', data: { from, to } })
    }
    return {
      Program(node) {
        if (!WINGS.includes(from)) context.report({ node, messageId: 'unknown', data: { wing: from } })
      },
      ImportDeclaration: check,
      ImportExpression: check,
      ExportNamedDeclaration: check,
      ExportAllDeclaration: check,
    }
  },
}
