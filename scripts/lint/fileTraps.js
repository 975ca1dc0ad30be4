/*
 * Reports uses of Node's file functions that have a safer replacement in the project, as an ESLint
 * rule. From each import of an `fs` module, it follows the variables to their uses, works out
 * which function is meant, and looks that up in the table. The rule's options choose which entries
 * of the table apply, so folders can have different sets.
 */
import { resolve } from 'node:path'

const root = resolve(import.meta.dirname, '../..')

const copying = ['Whatever else needs a file waits behind large copies.', 'runtime/files/copyFile.ts']
const deleting = ['This empties the folder behind a link that it cannot remove, where `unlink` just fails.', 'runtime/files/removeFolder.ts']

/** Node's file functions that the project avoids, each with its problem and the file that has a replacement. */
const TRAPS = {
  rename: ['On Windows this fails while a virus scanner looks at the file.', 'runtime/files/rename.js'],
  copyFile: copying,
  cp: copying,
  rm: deleting,
  'recursive rmdir': deleting,
  'recursive readdir': ['Some versions of Node follow links here.', 'runtime/files/walkFolder.js'],
}

const isFileModule = (source) => /^(node:)?fs(\/promises)?$/.test(source.value)
/**
 * Looks for the key alone, so `{ recursive: false }` counts too, while options passed in a
 * variable do not.
 */
const isRecursive = ({ parent }) =>
  parent.type === 'CallExpression' && parent.arguments.some(({ properties }) => properties?.some(({ key }) => key?.name === 'recursive'))

export default {
  meta: {
    type: 'problem',
    schema: { type: 'array', items: { enum: Object.keys(TRAPS) } },
    messages: { trap: '{{fault}} Take what {{instead}} has.' },
  },
  create(context) {
    return {
      ImportDeclaration(declaration) {
        if (!isFileModule(declaration.source)) return
        for (const { defs, references } of context.sourceCode.getDeclaredVariables(declaration)) {
          for (const { identifier } of references) {
            let [node, name] = [identifier, defs[0].node.imported?.name]
            // Name of the function that is used. After a default or namespace import, it is the last property: `fs.renameSync`,
            // `fs.promises.rename`.
            for (; node.parent.type === 'MemberExpression'; node = node.parent) name = node.parent.property.name
            // `fs.readdirSync('.', { recursive: true })` gives "readdir" here, which then matches
            // the option "recursive readdir".
            name = name?.replace(/Sync$/, '')
            const trap = context.options.find((option) => option === name || (option === `recursive ${name}` && isRecursive(node)))
            const [fault, instead] = TRAPS[trap] ?? []
            // The replacement itself has to call the function that it wraps, so its own file is
            // exempt.
            if (fault && context.filename !== resolve(root, instead)) context.report({ node, messageId: 'trap', data: { fault, instead } })
          }
        }
      },
    }
  },
}
