/*
 * Runs the search model against a vue-router with an in-memory history and checks that its refs
 * and the query follow each other. `open` navigates first and then starts the model's effect in a
 * scope of its own, because the effect reads the current path when it starts. The tests then write
 * refs and look at the query, or navigate and look at the refs. Writes reach the query with a
 * delay, so some expectations poll.
 */
import { createApp, effectScope, shallowRef } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { expect, test } from 'vitest'
import { followNavigation } from '../shell/page/useQueryString.ts'
import { useSearchModel } from './useSearchModel.ts'

const component = {}
async function open(address: string) {
  // Loads its component after 10 ms, which keeps a navigation to `/slow` pending long enough to
  // change a ref meanwhile.
  const slow = () => new Promise<typeof component>((resolve) => setTimeout(resolve, 10, component))
  const routes = [
    { path: '/slow', component: slow },
    { path: '/:page', component },
  ]
  const router = createRouter({ history: createMemoryHistory(), routes })
  followNavigation(router)
  const app = createApp(component).use(router)
  await router.push(address)
  const runtime = shallowRef({ minecraft: '1.20.1' })
  const model = app.runWithContext(() => useSearchModel(runtime, ['local', 'remote', 'favorite']))
  const page = effectScope()
  // `runWithContext` lets `useRoute` and `useRouter` work without a mounted component; stopping
  // the scope later stands for closing the page.
  app.runWithContext(() => page.run(() => model.effect(() => 'fabric')))
  return { router, runtime, model, page, getQuery: () => router.currentRoute.value.query }
}

test('a page without a search in its address looks for what fits the instance, and follows it', async () => {
  const { model, runtime, getQuery } = await open('/mods')
  const read = () => [model.keyword, model.gameVersion, model.modLoader, model.sort, model.isCurseforgeActive, model.currentView].map(({ value }) => value)
  expect(read()).toEqual(['', '1.20.1', 'fabric', 0, true, 'local'])
  runtime.value = { minecraft: '1.21' }
  expect(read()[1]).toBe('1.21')
  expect(getQuery()).toEqual({})
})

test('each view has words of its own, and what is not installed is looked for in the markets', async () => {
  const { model, router } = await open('/mods')
  const { source, keyword } = model
  const show = (view: string) => {
    source.value = view
    return keyword.value
  }
  // Opening the markets takes "map" along and empties the local keyword, so returning to the local
  // view below yields an empty one, while "minimap" stays with the markets.
  keyword.value = 'map'
  expect(show('remote')).toBe('map')
  keyword.value = 'minimap'
  // The keyword does not hide what was installed from the markets.
  expect([show('local'), show('remote')]).toEqual(['', 'minimap'])
  show('local')
  keyword.value = 'boats'
  expect([show('favorite'), show('local'), show('remote')]).toEqual(['', 'boats', 'boats'])

  // Keywords are also kept when a link changes the view, such as the page's own tab.
  for (const word of ['sodium', '']) {
    // The address must name the view first: pushing `/mods` while already there would be a
    // duplicate navigation, which runs no guards, and the keyword would not be remembered. The
    // second round shows that an empty keyword replaces "sodium".
    await expect.poll(() => router.currentRoute.value.query.source).toBe('remote')
    keyword.value = word
    await router.push('/mods')
    expect([keyword.value, show('remote')]).toEqual(['', word])
  }
})

test('the search stands in the address, both ways', async () => {
  const { model, router, page, getQuery } = await open('/mods?id=a&sort=2&curseforgeActive=yes&modLoaders=magic,food&source=remote&curseforgeCategory=7')
  const { keyword, sort, isCurseforgeActive, modrinthCategories, currentView, curseforgeCategory } = model
  expect([sort.value, isCurseforgeActive.value, modrinthCategories.value, currentView.value, curseforgeCategory.value]).toEqual([
    2,
    false,
    ['magic', 'food'],
    'remote',
    7,
  ])

  // Simultaneous changes of several search parameters must all arrive in the URL.
  keyword.value = 'sodium'
  sort.value = 0
  modrinthCategories.value = []
  await expect
    .poll(getQuery)
    .toEqual({ id: 'a', keyword: 'sodium', sort: '', curseforgeActive: 'yes', modLoaders: '', source: 'remote', curseforgeCategory: '7' })

  // The last of several changes must arrive in the URL, too, even if it restores the old value.
  sort.value = 3
  sort.value = 0
  // Polling would prove nothing here, as the expected values already hold before the delayed
  // write.
  await new Promise((resolve) => setTimeout(resolve, 10))
  expect([sort.value, getQuery().sort]).toEqual([0, ''])

  await router.push('/mods?keyword=iris')
  expect([keyword.value, currentView.value]).toEqual(['iris', 'local'])

  // Not awaited, so that the keyword changes 5 ms into the 10 ms load; it must neither cancel the
  // navigation nor end up in the new address.
  const leave = router.push('/slow')
  await new Promise((resolve) => setTimeout(resolve, 5))
  keyword.value = 'too late'
  await leave
  expect(router.currentRoute.value.fullPath).toBe('/slow')

  await router.push('/mods?keyword=iris')
  page.stop()
  await router.push('/save?keyword=world')
  expect(keyword.value).toBe('iris')
})
