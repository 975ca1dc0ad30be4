import { errorTexts } from '../../ui/shell/notifications/errorTexts.js'
import { readTexts } from './texts.js'

// Pages tell an error by the text under its name. Without one, players of every language would read its message in English.

function hasText(name) {
  const { errors, launchBlocked } = readTexts().texts
  return [errors, launchBlocked, errorTexts].some((texts) => Object.hasOwn(texts, name))
}

/** What an error may be called: `isGone ? 'X' : 'Y'` can be either. A name that comes from elsewhere is checked there. */
function listNames(node) {
  if (node?.type === 'ConditionalExpression') return [...listNames(node.consequent), ...listNames(node.alternate)]
  return typeof node?.value === 'string' ? [node] : []
}

/** Whether the error only goes into a log, which nobody translates. */
const isLogged = ({ parent }) => parent.type === 'CallExpression' && ['error', 'warn'].includes(parent.callee.property?.name)

export default {
  meta: {
    type: 'problem',
    schema: [],
    messages: {
      untranslated:
        'Players would read of "{{name}}" in English, whatever their language. Give it a text under "errors" in locales/, or make it an InternalError.',
      nameless: 'Extend AnyError, and give its name a text, or InternalError.',
    },
  },
  create(context) {
    const check = (node) => {
      for (const name of listNames(node)) {
        if (!hasText(name.value)) context.report({ node: name, messageId: 'untranslated', data: { name: name.value } })
      }
    }
    return {
      'NewExpression[callee.name="AnyError"]'(node) {
        if (!isLogged(node)) check(node.arguments[0])
      },
      /** Pages know an exception by the type that it carries. */
      'NewExpression[callee.name=/^(?!Cancelled).+Exception$/]'(node) {
        const type = node.arguments[0]?.properties?.find(({ key }) => key?.name === 'type')
        if (!isLogged(node)) check(type?.value)
      },
      'CallExpression[callee.object.name="AnyError"][callee.property.name="make"]': (node) => check(node.arguments[0]),
      'ClassDeclaration[superClass.name="AnyError"] CallExpression[callee.type="Super"]': (node) => check(node.arguments[0]),
      'ClassDeclaration[superClass.name="Error"]': (node) => context.report({ node, messageId: 'nameless' }),
    }
  },
}
