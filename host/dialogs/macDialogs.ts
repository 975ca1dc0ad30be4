import { existsSync } from 'node:fs'
import { dirname, isAbsolute } from 'node:path'
import { NO_LIMIT, runAppleScript } from '../system/runProgram.ts'
import type { SystemDialogs } from './SystemDialogs.ts'

const PREAMBLE = `
const system = Application.currentApplication()
system.includeStandardAdditions = true
system.activate()
const toList = (value) => (Array.isArray(value) ? value : [value]).map(String)`

const OPEN = `${PREAMBLE}
function run([text]) {
  const { withPrompt, folder, types, isFolder, isMultiple } = JSON.parse(text)
  const options = { withPrompt, multipleSelectionsAllowed: isMultiple }
  if (folder) options.defaultLocation = Path(folder)
  if (!isFolder && types.length) options.ofType = types
  return JSON.stringify(toList(isFolder ? system.chooseFolder(options) : system.chooseFile(options)))
}`

const SAVE = `${PREAMBLE}
function run([text]) {
  const { withPrompt, folder, defaultName } = JSON.parse(text)
  const options = { withPrompt, defaultName }
  if (folder) options.defaultLocation = Path(folder)
  return JSON.stringify(toList(system.chooseFileName(options)))
}`

const ASK = `${PREAMBLE}
function run([text]) {
  const { title, message, buttons } = JSON.parse(text)
  const options = { withTitle: title, buttons, defaultButton: buttons[1], cancelButton: buttons[0] }
  return JSON.stringify([system.displayDialog(message, options).buttonReturned])
}`

export const macDialogs: SystemDialogs = {
  open: ({ title, message, defaultPath, filters = [], properties = [] }) =>
    run(OPEN, {
      withPrompt: message ?? title ?? '',
      folder: findStart(defaultPath),
      types: filters.flatMap(({ extensions }) => extensions).filter((extension) => extension !== '*'),
      isFolder: properties.includes('openDirectory'),
      isMultiple: properties.includes('multiSelections'),
    }),
  async save({ title, message, defaultPath = '' }) {
    const [folder, defaultName] = /^(?:(.*)\/)?([^/]*)$/.exec(defaultPath)!.slice(1)
    const [path] = await run(SAVE, { withPrompt: message ?? title ?? '', folder: findStart(folder), defaultName })
    return path
  },
  async ask({ title, message, buttons }) {
    return (await run(ASK, { title, message, buttons })).length > 0
  },
}

/** The nearest existing folder, in which a dialog starts. With a missing one, the script may fail, as if the user had cancelled. */
function findStart(path = ''): string | undefined {
  if (!isAbsolute(path)) return undefined
  return existsSync(path) ? path : findStart(dirname(path))
}

/** Runs the script of a dialog. Resolves with an empty list if the user cancels: the script then ends with an error. */
async function run(script: string, options: Record<string, unknown>): Promise<string[]> {
  const { code, output } = await runAppleScript(script, [JSON.stringify(options)], NO_LIMIT)
  return code === 0 ? JSON.parse(output) : []
}
