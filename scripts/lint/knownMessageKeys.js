import { readTexts } from './texts.js'

// ESLint rule: keys of texts have to exist in `locales/en.yaml`.

/** Strings that an expression can have as its value: `a ? 'x' : 'y'` gives both. */
function listTexts(node) {
  if (node?.type === 'ConditionalExpression') return [...listTexts(node.consequent), ...listTexts(node.alternate)]
  if (node?.type === 'LogicalExpression') return [...listTexts(node.left), ...listTexts(node.right)]
  const isText = node?.type === 'TemplateLiteral' || typeof node?.value === 'string'
  return isText ? [node] : []
}

/** Whether a key exists. A template such as `ago.${unit}` is accepted if it matches any key. */
function isKnown(node) {
  const { keys } = readTexts()
  if (node.type !== 'TemplateLiteral') return keys.includes(node.value)
  const pieces = node.quasis.map((piece) => piece.value.cooked.replace(/[.*+?^${}()|[\]\\]/g, '\\$&'))
  const pattern = new RegExp(`^${pieces.join('.+')}$`)
  return keys.some((key) => pattern.test(key))
}

/** Whether a string outside of a translation call, such as in a table, looks like a key but does not exist. */
function isMisspelt(word) {
  const { texts, keys } = readTexts()
  const [group, ...names] = word.split('.')
  const isMeant = names.length > 0 && typeof texts[group] === 'object' && /^[\w-]+(\.[\w-]+)+$/.test(word)
  return isMeant && !keys.some((key) => `${key}.`.startsWith(`${word}.`))
}

export default {
  meta: { type: 'problem', schema: [], messages: { unknown: 'locales/en.yaml has no text "{{key}}".' } },
  create(context) {
    const refused = new Set()
    const refuse = (node) => {
      if (!refused.has(node)) context.report({ node, messageId: 'unknown', data: { key: context.sourceCode.getText(node).slice(1, -1) } })
      refused.add(node)
    }
    const check = (expression) =>
      listTexts(expression)
        .filter((node) => !isKnown(node))
        .forEach(refuse)
    const calls = {
      Literal(node) {
        if (typeof node.value === 'string' && isMisspelt(node.value)) refuse(node)
      },
      CallExpression({ callee, arguments: [key] }) {
        const name = callee.type === 'MemberExpression' ? callee.property.name : callee.name
        if (['t', 'te', '$t', '$te'].includes(name)) check(key)
      },
    }
    const attributes = {
      'VAttribute[directive=false][key.name="keypath"]': ({ value }) => check(value),
      'VAttribute[directive=true][key.argument.name="keypath"]': ({ value }) => check(value?.expression),
    }
    const { defineTemplateBodyVisitor } = context.sourceCode.parserServices
    return defineTemplateBodyVisitor ? defineTemplateBodyVisitor({ ...calls, ...attributes }, calls) : calls
  },
}
