import { createApp } from 'vue'
import './kit/look.css'
import { nameDialogs } from './kit/nameDialogs.ts'
import { uiKit } from './kit/uiKit.ts'
import { showFirstLanguage } from './messages/firstLanguage.ts'
import { pageMessages } from './messages/pageMessages.ts'
import { keepContentInPlace } from './shell/drop/keepContentInPlace.ts'
import { keepFocus } from './shell/keepFocus.ts'
import MainWindow from './shell/MainWindow.vue'
import { reportFailures } from './shell/pageFailure.ts'
import { createMainRouter } from './shell/routes.ts'
import TextComponent from './shell/text/TextComponent.vue'

// The page of the main window.

keepContentInPlace()
keepFocus()
nameDialogs()
const app = createApp(MainWindow)
reportFailures(app)
app.component('TextComponent', TextComponent)
const router = createMainRouter()
app.use(uiKit).use(pageMessages).use(router)
// The window shows all of itself at once, and not its frame first.
void Promise.allSettled([router.isReady(), showFirstLanguage()]).then(() => app.mount('#app'))
