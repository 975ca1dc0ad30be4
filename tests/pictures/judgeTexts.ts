import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { parse } from 'yaml'
import { listFiles } from '../support/listFiles.ts'

const ROOT = join(import.meta.dirname, '../..')

function readTexts(language: string): Map<string, string> {
  const list = (group: object, prefix: string): [string, string][] =>
    Object.entries(group).flatMap(([name, entry]) => (typeof entry === 'object' ? list(entry, `${prefix}${name}.`) : [[prefix + name, String(entry)]]))
  return new Map(list(parse(readFileSync(join(ROOT, 'locales', `${language}.yaml`), 'utf8')), ''))
}

/** Pattern that recognises a text with any values of its arguments. None if there are hardly any words besides the arguments. */
function toPattern(parts: string[]): RegExp[] {
  if (!/\p{L}{2}|[\p{sc=Han}\p{sc=Hira}\p{sc=Kana}]/u.test(parts.join(' '))) return []
  const escaped = parts.map((part) => part.replace(/\s+/g, ' ').replace(/[.*+?^$(){}|[\]\\]/g, '\\$&'))
  return [new RegExp(`^${escaped.join('.*').trim()}$`, 'u')]
}

/** Patterns that recognise a translation on pages: for each plural form, the whole text and its parts around links. */
function toPatterns(text: string): RegExp[] {
  return text.split(' | ').flatMap((each) => {
    const parts = each
      .replace(/<[^>]*>/g, '{}')
      .split(/\{\w*\}/)
      .map((part) => part.replace(/\{'(.+?)'\}/g, '$1'))
    return [parts, ...(parts.length > 1 ? parts.map((part) => [part.trim()]) : [])].flatMap(toPattern)
  })
}

function readLiterals(folder: string): string[] {
  const files = listFiles(folder).filter((name) => name.endsWith('.ts'))
  return files.flatMap((name) => readFileSync(join(folder, name), 'utf8').match(/'[^'\n]+'|`[^`\n]+`/g) ?? [])
}

/** Product names and other texts that pages show in every language. */
const NAMES =
  /^(Mine .*|Alice|A Minecraft Server|Modrinth \/ Curseforge|Slug|MultiMC|OptiFine|NeoForge|CurseForge|Oculus|FTB|EULA|LOLCAT|Español|Français|Português-BR|Deutsch|Magyar|Galego|Język polski|日本語|简体中文|繁體中文|true|false)$/i

/** Returns functions that find untranslated texts on a page, and recognise names and content from elsewhere. */
export function createTextJudge(language: string) {
  const texts = readTexts(language)
  const english = [...readTexts('en')]
  // A text that a translation omits is the same as in English.
  const own = [...texts.values(), ...english.flatMap(([key, text]) => (texts.has(key) ? [] : [text]))].flatMap(toPatterns)
  const translated = english
    .filter(([key, text]) => texts.has(key) && texts.get(key) !== text)
    .flatMap(([key, text]) => toPatterns(text).map((pattern) => ({ key, pattern })))
  const literals = ['world', 'pictures', 'support'].flatMap((folder) => readLiterals(join(ROOT, 'tests', folder)))
  const said = literals.flatMap((literal) => toPattern(literal.slice(1, -1).split(/\$\{[^}]*\}/)))
  const allSaid = literals.join('\n')
  const fits = (patterns: RegExp[], text: string) => patterns.some((pattern) => pattern.test(text))

  /** Whether a text on a page is translated. It may combine several translations, or have a symbol, brackets, a name or a number around one. */
  function isOwn(text: string): boolean {
    const plain = text
      .replace(/^[^\p{L}\p{N}]+ /u, '')
      .replace(/^\((.*)\)$/, '$1')
      .replace(/ \(\d+ms\)$/, '')
    const parts = plain.split(/(?<=[.:!]) | - /).filter((part) => /\p{L}/u.test(part))
    return (
      [text, plain, plain.replace(/ \S+$/, '')].some((each) => fits(own, each)) ||
      parts.every((part) => allSaid.includes(part) || fits(own, part) || fits(own, part.replace(/[.:!]$/, '')))
    )
  }
  /** Whether a text needs no translation: names, versions, files, URLs, and content from the test services. */
  const isForeign = (text: string) =>
    !/[a-z]{3}|[\p{sc=Han}\p{sc=Hira}\p{sc=Kana}]{2}/iu.test(text) ||
    NAMES.test(text) ||
    /^[^.]*\.[a-z\d]{2,}\S*$|\/\w|\d\.\d|[\da-f]{16}|[\da-f]{8}-[\da-f-]{27}/i.test(text) ||
    fits(said, text)

  function findEnglish(text: string): string[] {
    if (isForeign(text) || isOwn(text)) return []
    const found = translated.find(({ pattern }) => pattern.test(text))
    if (found) return [`English: ${text} (${found.key})`]
    // Dates, log lines, technical names, and parts of content from the test services need no translation.
    return /^([\d#].*|[a-z-]+|.* [12]\d{3})$/.test(text) || allSaid.includes(text) ? [] : [`in no catalogue: ${text}`]
  }
  return { isForeign, findEnglish }
}
