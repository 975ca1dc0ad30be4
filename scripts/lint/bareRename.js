/**
 * Reports `rename` and `renameSync` of Node's `fs` modules as an ESLint rule, starting from each
 * import declaration. Names in braces are refused at the import itself, other uses where they
 * occur.
 */
const isFileModule = (source) => /^(node:)?fs(\/promises)?$/.test(source.value)
const isRename = (name) => name === 'rename' || name === 'renameSync'

export default {
  meta: {
    type: 'problem',
    schema: [],
    messages: { bare: 'On Windows this fails while a virus scanner looks at the file. Take the one of runtime/files/rename.js.' },
  },
  create(context) {
    const refuse = (node) => context.report({ node, messageId: 'bare' })
    return {
      ImportDeclaration(declaration) {
        if (!isFileModule(declaration.source)) return
        for (const { imported } of declaration.specifiers) if (isRename(imported?.name)) refuse(imported)
        // What is imported as a whole: `fs.renameSync`, `fs.promises.rename`.
        for (const { identifier } of context.sourceCode.getDeclaredVariables(declaration).flatMap(({ references }) => references)) {
          // Climbs from the variable to the outermost property: for `fs.promises.rename`, it looks
          // at `promises` first and then at `rename`.
          for (let node = identifier.parent; node.type === 'MemberExpression'; node = node.parent) {
            if (isRename(node.property.name)) refuse(node)
          }
        }
      },
    }
  },
}
