/*
 * Runs the message system on the real English catalogue, with small loaders in place of the other
 * languages. The tests cover lookup and plural forms, links between texts, the order of
 * overlapping language changes, and a failing load.
 */
import { readFileSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import { parse } from 'yaml'
import { createMessages } from './createMessages.ts'

const english = parse(readFileSync(new URL('../../locales/en.yaml', import.meta.url), 'utf8'))
const start = (loaders = {}) => createMessages(english, loaders)

// Where the third value is undefined, a `count` among the arguments selects the plural form. Zero
// takes the last of two forms, hence '0 days ago'. An unknown key is shown as it is.
test.each([
  ['error.name', {}, undefined, 'Error'],
  ['error.name', {}, 2, 'Errors'],
  ['ago.day', { duration: 1 }, 1, '1 day ago'],
  ['ago.day', { duration: 0 }, 0, '0 days ago'],
  ['duration.hour', { duration: '1.50' }, 1.5, '1.50 hours'],
  ['diagnosis.missingAssets.name', { count: 1, name: 'a.ogg' }, undefined, 'Missing asset: a.ogg'],
  ['diagnosis.missingAssets.name', { count: 1.5 }, undefined, 'Missing 1.5 assets.'],
  ['diagnosis.missingLibraries.name', { count: 7 }, 7, 'Missing 7 Libraries'],
  ['resourcepack.searchOnModrinth', { name: 'Faithful' }, undefined, 'Search Faithful in Modrinth'],
  ['curseforgeCategory.Armor, Tools, and Weapons', {}, undefined, 'Armor, Tools, and Weapons'],
  ['setup.title', {}, undefined, 'Welcome to Ostrel. Before start, we need you to '],
  ['no', {}, undefined, 'No'],
  ['no.such.text', {}, undefined, 'no.such.text'],
])('%s with %o and count %s is "%s"', (key, args, count, text) => {
  const { t } = start().messages.global
  expect(count === undefined ? t(key, args) : t(key, args, count)).toBe(text)
})

test('links lead to texts', () => {
  const { te } = start().messages.global
  // Finds links of the form `@:key`. The check of the length keeps the test from passing without
  // having looked at a link.
  const links = JSON.stringify(english).match(/(?<=@:)[\w.]+/g)!
  expect(links.length).toBeGreaterThan(0)
  expect(links.filter((key) => !te(key))).toEqual([])
})

test('shows the language chosen last, and English where it lacks a text', async () => {
  // Holds back the French texts until the test releases them, so that German can be chosen in the
  // meantime.
  let finishFrench = (_catalogue: object) => {}
  const loadFrench = vi.fn(() => new Promise<object>((resolve) => (finishFrench = resolve)))
  const { messages, showLanguage } = start({ fr: loadFrench, de: async () => ({ cancel: 'Abbrechen' }) })
  const { t } = messages.global

  const french = showLanguage('fr')
  // There is no 'de-AT', so the closest language, 'de', is loaded. The French texts that arrive
  // afterwards are stored but not shown.
  await showLanguage('de-AT')
  finishFrench({ cancel: 'Annuler' })
  await french
  expect([t('cancel'), t('launcherUpdate.close')]).toEqual(['Abbrechen', 'Close'])

  // French is already stored, so its loader is not called a second time.
  await showLanguage('fr')
  expect(t('cancel')).toBe('Annuler')
  expect(loadFrench).toHaveBeenCalledOnce()
  // No available language is close to Dutch, which leads back to English.
  await showLanguage('nl')
  expect(t('cancel')).toBe('Cancel')
})

test('stays in its language if another cannot be loaded', async () => {
  const { messages, showLanguage } = start({ de: () => Promise.reject(new Error('offline')) })
  // The error reaches the caller, and the locale is unchanged because it is set only after a
  // successful load.
  await expect(showLanguage('de')).rejects.toThrow('offline')
  expect(messages.global.locale.value).toBe('en')
})
