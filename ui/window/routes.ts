import { createRouter, createWebHashHistory, type RouteRecordRaw } from 'vue-router'
import Home from '../home/Home.vue'
import HomeFolderActions from '../home/HomeFolderActions.vue'
import HomeLayout from '../home/HomeLayout.vue'
import { closeOnBack } from '../shell/dialogs/closeOnBack.ts'
import { followNavigation } from '../shell/page/useQueryString.ts'

declare module 'vue-router' {
  interface RouteMeta {
    /** Translation key of the page's name, which is part of the window's title. */
    title?: string
    /** Whether the page fills the window below a small header, and scrolls by itself. */
    fillsWindow?: boolean
  }
}

/** Pages of the main window. The code of all but the home page is loaded on demand. From "/", `useFirstPage` opens the first page. */
const routes: RouteRecordRaw[] = [
  {
    path: '/',
    component: HomeLayout,
    children: [
      {
        path: 'home',
        components: { default: Home, actions: HomeFolderActions },
        props: { actions: { folder: 'instance' } },
        meta: { title: 'home' },
      },
      {
        path: 'mods',
        components: { default: () => import('../mods/Mod.vue'), actions: HomeFolderActions },
        props: { actions: { folder: 'mods' } },
        meta: { title: 'mod.name', fillsWindow: true },
      },
      {
        path: 'save',
        components: { default: () => import('../saves/Save.vue'), actions: HomeFolderActions },
        props: { actions: { folder: 'saves' } },
        meta: { title: 'save.name', fillsWindow: true },
      },
      {
        path: 'resourcepacks',
        components: { default: () => import('../resourcePacks/ResourcePack.vue'), actions: HomeFolderActions },
        props: { actions: { folder: 'resourcePacks' } },
        meta: { title: 'resourcepack.name', fillsWindow: true },
      },
      {
        path: 'shaderpacks',
        components: { default: () => import('../shaderPacks/ShaderPack.vue'), actions: HomeFolderActions },
        props: { actions: { folder: 'shaderPacks' } },
        meta: { title: 'shaderPack.name', fillsWindow: true },
      },
      {
        path: 'base-setting',
        components: { default: () => import('../instanceSettings/BaseSetting.vue'), actions: HomeFolderActions },
        props: { actions: { folder: 'instance' } },
        meta: { title: 'baseSetting.title', fillsWindow: true },
      },
    ],
  },
  { path: '/setting', component: () => import('../settings/Setting.vue'), meta: { title: 'setting.name' } },
  { path: '/me', component: () => import('../me/Me.vue'), meta: { title: 'myStuff' } },
  {
    path: '/store',
    component: () => import('../store/Store.vue'),
    children: [
      { path: '', component: () => import('../store/StoreEntry.vue'), meta: { title: 'store.name' } },
      { path: 'modrinth/:id', component: () => import('../store/StoreProjectModrinth.vue'), props: true, meta: { title: 'store.name' } },
      {
        path: 'curseforge/:id',
        component: () => import('../store/StoreProjectCurseforge.vue'),
        props: ({ params }) => ({ id: Number(params.id) }),
        meta: { title: 'store.name' },
      },
      {
        path: 'ftb/:id',
        component: () => import('../store/StoreProjectFeedTheBeast.vue'),
        props: ({ params }) => ({ id: Number(params.id) }),
        meta: { title: 'store.name' },
      },
    ],
  },
]

// The route is in the hash of the URL, because the host uses the URL's query for its own parameters.
export function createMainRouter() {
  const router = createRouter({ history: createWebHashHistory(), routes })
  closeOnBack(router)
  followNavigation(router)
  router.beforeEach(({ fullPath }) => {
    const address = fullPath.slice(1)
    if (!/^https?:/.test(address)) return true
    // The address is a web link, for example in the description of a mod. The host opens it in the system's browser.
    window.open(address, 'browser')
    return false
  })
  router.afterEach(({ fullPath, query, params }, { fullPath: from }, failure) => {
    if (failure) return
    // Log as JSON, because the launcher's log files contain only text.
    console.log('Router changed:', JSON.stringify({ from, to: fullPath, query, params }))
  })
  return router
}
