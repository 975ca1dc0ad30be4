/*
 * Compares the translations with the English catalogue, one test per language file. Each catalogue
 * is flattened to complete keys, then every text is parsed and reduced to its number of plural
 * forms and its placeholder and link names. These must equal those of the English text unless an
 * exception is listed. A last check limits how many texts may be left in English.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { createParser } from '@intlify/message-compiler'
import { expect, test } from 'vitest'
import { parse } from 'yaml'

const FOLDER = new URL('../../locales/', import.meta.url)

/** Returns all texts of a language by their complete keys. */
function readTexts(file: string): Map<string, string> {
  // Nested groups extend the prefix: `{ ago: { day: 'x' } }` yields the key 'ago.day'. Other
  // values, such as numbers, become strings.
  const list = (group: object, prefix: string): [string, string][] =>
    Object.entries(group).flatMap(([name, entry]) => (typeof entry === 'object' ? list(entry, `${prefix}${name}.`) : [[prefix + name, String(entry)]]))
  return new Map(list(parse(readFileSync(new URL(file, FOLDER), 'utf8')), ''))
}

interface Form {
  cases: number
  /** Names of the placeholders in a text, and of the texts to which it links, sorted. */
  names: string[]
}

/** Returns what a translation must have in common with the English text: placeholders, links and plural forms. */
function getForm(text: string): Form {
  // Syntax errors are collected, so that the assertion can show them together with the text
  // concerned.
  const errors: unknown[] = []
  const { body } = createParser({ onError: (error) => errors.push(error) }).parse(text)
  expect(errors, text).toEqual([])
  // A text without plural forms has no `cases` and counts as one form.
  const cases = 'cases' in body ? (body.cases as any[]) : [body]
  // The @ keeps a link apart from a placeholder of the same name. Names from all forms are merged,
  // so '{name} | {count} files' gives two cases and the names count and name.
  const names = cases.flatMap(({ items = [] }) =>
    items.flatMap((item: any) => (item.type === 4 ? [item.key] : item.type === 6 ? [`@${item.key.value ?? item.key.key}`] : [])),
  )
  return { cases: cases.length, names: [...new Set<string>(names)].sort() }
}

/** Allowed difference of a translation from the English text. `cases` lists the allowed numbers of plural forms. */
type Exception = Partial<{ cases: number[]; names: string[] }>
const one: Exception = { cases: [1] }
const times = ['ago.day', 'ago.hour', 'ago.minute', 'ago.second', 'duration.day', 'duration.hour', 'duration.minute', 'duration.second']
const forAll = (keys: string[], exception: Exception) => Object.fromEntries(keys.map((key) => [key, exception]))
/**
 * Only the number of forms is free here; the names must still match.
 */
const everywhere = forAll(['installAssets.asset', 'installInstance.link', 'installInstance.unzip', 'mod.mods', 'task.nTaskRunning'], { cases: [1, 2] })
const counted = forAll([...times, 'instance.includeVersion', 'localVersion.title', 'server.name'], one)
const chinese = {
  ...counted,
  ...forAll(['modpack.name', 'setting.name'], one),
  'diagnosis.corruptedLibraries.name': { cases: [4] },
  'HomeJavaIssueDialog.incompatibleJavaHint': { names: ['javaVersion', 'version'] },
  'HomeJavaIssueDialog.optionAutoDownload.message': { names: ['javaVersion', 'version'] },
}
/**
 * The lists of names must be sorted like those of `getForm`, because they are compared as joined
 * strings.
 */
const EXCEPTIONS: Record<string, Record<string, Exception>> = {
  de: { 'task.name': one },
  hu: { 'diagnosis.instanceFiles.description': { names: [] } },
  'it-IT': { 'java.systemMemory': { names: [] } },
  lolcat: { 'java.systemMemory': { names: [] } },
  'ja-JP': { ...counted, 'exception.http': { names: ['statusCode', 'url'] } },
  kz: { 'diagnosis.missingLibraries.name': { cases: [1, 2, 3, 4] } },
  'pt-BR': forAll(['task.compatible', 'task.incompatible'], { names: [] }),
  ru: { 'shaderPack.showFile': { names: ['file'] } },
  uk: forAll(times, { cases: [3] }),
  'zh-CN': { ...chinese, 'installForge.library': { names: [] } },
  'zh-TW': chinese,
}

const english = readTexts('en.yaml')
const languages = readdirSync(FOLDER)
  .map((file) => file.replace('.yaml', ''))
  .filter((name) => name !== 'en')

// English is included, as there must be at least one test.
test.each(['en', ...languages])('the texts of "%s" fit the pages', (language) => {
  const texts = readTexts(`${language}.yaml`)
  // Only surplus keys fail. A translation may lack keys, as the pages then show the English text.
  expect([...texts.keys()].filter((key) => !english.has(key))).toEqual([])
  const wrong = [...texts].flatMap(([key, text]) => {
    // An exception of the language replaces the general one for that key; the two are not merged.
    const exception = EXCEPTIONS[language]?.[key] ?? everywhere[key] ?? {}
    const [form, expected] = [getForm(text), getForm(english.get(key)!)]
    const cases = exception.cases ?? [expected.cases]
    const names = exception.names ?? expected.names
    return cases.includes(form.cases) && String(form.names) === String(names) ? [] : [{ key, text, english: english.get(key) }]
  })
  expect(wrong).toEqual([])

  // Texts without three Latin letters in a row, such as a bare placeholder sign or number, do not
  // count as untranslated. The share is still taken of all texts: with 700 of them, fewer than 100
  // may equal the English ones.
  const same = [...texts].filter(([key, text]) => /[a-z]{3}/i.test(text) && english.get(key) === text)
  if (language !== 'en') expect(same.length / texts.size).toBeLessThan(language === 'kz' ? 1 / 4 : 1 / 7)
})
