import { existsSync } from 'node:fs'
import type { FileFilter, OpenDialogOptions } from '#shared/windows/fileDialogs'
import { NO_LIMIT, runProgram } from '../system/runProgram.ts'
import type { SystemDialogs } from './SystemDialogs.ts'

/** The dialogs of GNOME, which most other desktops have too. */
const zenityDialogs: SystemDialogs = {
  async open({ parent, title, message, defaultPath, filters = [], properties = [] }) {
    const output = await runZenity(parent, [
      '--file-selection',
      `--title=${title ?? message ?? ''}`,
      ...(defaultPath ? [`--filename=${defaultPath}`] : []),
      ...(isFolderWanted(properties) ? ['--directory'] : filters.map(toZenityFilter)),
      ...(properties.includes('multiSelections') ? ['--multiple', '--separator=\n'] : []),
    ])
    return toLines(output)
  },
  async save({ parent, title, message, defaultPath, filters = [] }) {
    const output = await runZenity(parent, [
      ...['--file-selection', '--save', '--confirm-overwrite'],
      `--title=${title ?? message ?? ''}`,
      ...(defaultPath ? [`--filename=${defaultPath}`] : []),
      ...filters.map(toZenityFilter),
    ])
    return output && addEnding(output, filters)
  },
  async ask({ parent, title, message, buttons: [refuse, agree] }) {
    const texts = [`--title=${title}`, `--text=${escapeMarkup(message)}`, `--ok-label=${agree}`, `--cancel-label=${refuse}`]
    return (await runZenity(parent, ['--question', ...texts])) !== undefined
  },
}

/** The dialogs of KDE. */
const kdialogDialogs: SystemDialogs = {
  async open({ parent, title, message, defaultPath = '.', filters = [], properties = [] }) {
    const output = await runKdialog(parent, [
      ...['--title', title ?? message ?? ''],
      ...(properties.includes('multiSelections') ? ['--multiple', '--separate-output'] : []),
      ...(isFolderWanted(properties) ? ['--getexistingdirectory', defaultPath] : ['--getopenfilename', defaultPath, toKdialogFilter(filters)]),
    ])
    return toLines(output)
  },
  async save({ parent, title, message, defaultPath = '.', filters = [] }) {
    const texts = ['--title', title ?? message ?? '']
    const output = await runKdialog(parent, [...texts, '--getsavefilename', defaultPath, toKdialogFilter(filters)])
    return output && addEnding(output, filters)
  },
  async ask({ parent, title, message, buttons: [refuse, agree] }) {
    const texts = ['--title', title, '--yes-label', agree, '--no-label', refuse]
    return (await runKdialog(parent, [...texts, '--yesno', message])) !== undefined
  },
}

/** Chooses the program for dialogs that suits the user's desktop. Resolves with nothing if none is installed. */
export async function findLinuxDialogs(): Promise<SystemDialogs | undefined> {
  const known = { zenity: zenityDialogs, kdialog: kdialogDialogs }
  const isKde = process.env.XDG_CURRENT_DESKTOP?.includes('KDE')
  const names = isKde ? (['kdialog', 'zenity'] as const) : (['zenity', 'kdialog'] as const)
  for (const name of names) {
    if ((await runProgram(name, ['--version'])).code === 0) return known[name]
  }
  return undefined
}

/** Exit code of zenity and kdialog when the user cancels. */
const CANCELLED = 1

/** Runs zenity or kdialog. Resolves with its output, or nothing if the user cancelled. */
async function run(program: string, args: string[], env?: Record<string, string>): Promise<string | undefined> {
  let result = await runProgram(program, args, { env, limit: NO_LIMIT })
  // If the user's locale is not installed, the programs refuse texts with characters beyond ASCII.
  if (result.code > CANCELLED) result = await runProgram(program, args, { env: { ...env, LC_ALL: 'C.UTF-8' }, limit: NO_LIMIT })
  if (result.code === 0) return result.output
  if (result.code === CANCELLED) return undefined
  throw new Error(`The dialog of ${program} could not be shown: ${result.errors || `it ended with code ${result.code}`}`)
}

const runZenity = (parent: number | undefined, args: string[]) => run('zenity', args, parent ? { WINDOWID: `${parent}` } : {})
const runKdialog = (parent: number | undefined, args: string[]) => run('kdialog', parent ? ['--attach', `${parent}`, ...args] : args)

/** Appends a missing file extension, unless that would replace an existing file that the user was not asked about. */
function addEnding(path: string, filters: FileFilter[]): string {
  const endings = filters.flatMap(({ extensions }) => extensions)
  if (!endings.length || endings.some((ending) => ending === '*' || path.toLowerCase().endsWith(`.${ending}`))) return path
  const whole = `${path}.${endings[0]}`
  return existsSync(whole) ? path : whole
}

const isFolderWanted = (properties: OpenDialogOptions['properties']) => properties?.includes('openDirectory') ?? false
const toLines = (output = '') => output.split('\n').filter((line) => line)
const toPatterns = ({ extensions }: FileFilter) => extensions.map((extension) => (extension === '*' ? '*' : `*.${extension}`)).join(' ')
const toZenityFilter = (filter: FileFilter) => `--file-filter=${filter.name} | ${toPatterns(filter)}`
const toKdialogFilter = (filters: FileFilter[]) => filters.map((filter) => `${filter.name} (${toPatterns(filter)})`).join('\n')
const escapeMarkup = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;')
