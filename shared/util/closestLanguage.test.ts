/*
 * Checks the choice from a fixed list: listed codes give themselves, "zh-HK" reaches "zh-TW" by
 * its script, and unknown languages give undefined.
 */
import { expect, test } from 'vitest'
import { closestLanguage } from './closestLanguage.ts'

const languages = ['zh-CN', 'zh-TW', 'en', 'es-ES', 'lolcat', 'pt-BR']

test.each([
  ['es', 'es-ES'],
  ['es-419', 'es-ES'],
  ['en-GB', 'en'],
  ['zh-HK', 'zh-TW'],
  ['zh-SG', 'zh-CN'],
  ['lolcat', 'lolcat'],
  ['de', undefined],
  ['not a language', undefined],
])('"%s" reads %s', (wanted, found) => expect(closestLanguage(wanted, languages)).toBe(found))
