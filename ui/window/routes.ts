import { createRouter, createWebHashHistory, type RouteRecordRaw } from 'vue-router'
import Home from '../home/Home.vue'
import HomeFolderActions from '../home/HomeFolderActions.vue'
import HomeLayout from '../home/HomeLayout.vue'
import { closeOnBack } from '../shell/dialogs/closeOnBack.ts'
import { followNavigation } from '../shell/page/useQueryString.ts'

declare module 'vue-router' {
  interface RouteMeta {
    /** The key of the page's name, which the window bears. */
    title?: string
    /** The page takes all the room below a small header, and scrolls inside. */
    fillsWindow?: boolean
  }
}

/**
 * Every page of the main window. The first one comes with the window, the code of the others when they are first opened.
 * "/" itself is no page: `useWayIn` leads on from there.
 */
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

// The route stands behind "#", because the page's own address and its query belong to the host.
export function createMainRouter() {
  const router = createRouter({ history: createWebHashHistory(), routes })
  closeOnBack(router)
  followNavigation(router)
  router.beforeEach(({ fullPath }) => {
    const address = fullPath.slice(1)
    if (!/^https?:/.test(address)) return true
    // A link of a text that was written elsewhere. The host gives it to the system's browser.
    window.open(address, 'browser')
    return false
  })
  router.afterEach(({ fullPath, query, params }, { fullPath: from }, failure) => {
    if (failure) return
    // As text, because the launcher's log files hold nothing else.
    console.log('Router changed:', JSON.stringify({ from, to: fullPath, query, params }))
  })
  return router
}
