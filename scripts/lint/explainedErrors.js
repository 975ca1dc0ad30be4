import { errorTexts } from '../../ui/shell/notifications/errorTexts.js'
import { readTexts } from './texts.js'

// ESLint rule: errors that pages show need a text in `locales/`. Without one, all users would see the English message.

function hasText(name) {
  const { errors, launchBlocked } = readTexts().texts
  return [errors, launchBlocked, errorTexts].some((texts) => Object.hasOwn(texts, name))
}

/**
 * Possible names of an error: `isGone ? 'X' : 'Y'` gives both. A name from a variable is checked where the variable gets its
 * value.
 */
function listNames(node) {
  if (node?.type === 'ConditionalExpression') return [...listNames(node.consequent), ...listNames(node.alternate)]
  return typeof node?.value === 'string' ? [node] : []
}

/** Whether the error is only written to the log, which is not translated. */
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
      /** Checks the `type` of an exception, by which pages find its text. */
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
