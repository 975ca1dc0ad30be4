import { createRouter, createWebHashHistory, type RouteRecordRaw } from 'vue-router'
import Home from '../home/Home.vue'
import HomeActions from '../home/HomeActions.vue'
import HomeLayout from '../home/HomeLayout.vue'

/**
 * Every page of the main window. The first one comes with the window, the code of the others when they are first opened.
 * These come with their pages: below "/" the parts of an instance (/save, /mods, /resourcepacks, /shaderpacks and
 * /base-setting), beside it /store, /setting, /me and /multiplayer.
 */
const routes: RouteRecordRaw[] = [
  {
    path: '/',
    component: HomeLayout,
    redirect: '/home',
    children: [
      { path: 'home', components: { default: Home, actions: HomeActions } },
    ],
  },
]

// The route stands behind "#", because the page's own address and its query belong to the host.
export function createMainRouter() {
  const router = createRouter({ history: createWebHashHistory(), routes })
  router.beforeEach(({ fullPath }) => {
    const address = fullPath.slice(1)
    if (!/^https?:/.test(address)) return true
    // A link of a text that was written elsewhere. The host gives it to the system's browser.
    window.open(address, 'browser')
    return false
  })
  router.afterEach(({ fullPath, query, params }, { fullPath: from }, failure) => {
    if (failure) return
    document.title = `Ostrel Launcher - ${fullPath}`
    // As text, because the launcher's log files hold nothing else.
    console.log('Router changed:', JSON.stringify({ from, to: fullPath, query, params }))
  })
  return router
}
