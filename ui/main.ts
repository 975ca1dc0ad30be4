import { createApp } from 'vue'
import './kit/look.css'
import { hideBrokenPictures } from './kit/hideBrokenPictures.ts'
import { ignoreDoubleClicks } from './kit/keyboard/ignoreDoubleClicks.ts'
import { restoreLostFocus } from './kit/keyboard/restoreLostFocus.ts'
import { nameDialogs } from './kit/nameDialogs.ts'
import TextComponent from './kit/text/TextComponent.vue'
import { uiKit } from './kit/uiKit.ts'
import { showFirstLanguage } from './messages/firstLanguage.ts'
import { pageMessages } from './messages/pageMessages.ts'
import { preventContentDrag } from './shell/drop/preventContentDrag.ts'
import { reportFailures } from './shell/notifications/pageFailure.ts'
import MainWindow from './window/MainWindow.vue'
import { createMainRouter } from './window/routes.ts'

hideBrokenPictures()
preventContentDrag()
ignoreDoubleClicks()
restoreLostFocus()
nameDialogs()
const app = createApp(MainWindow)
reportFailures(app)
app.component('TextComponent', TextComponent)
const router = createMainRouter()
app.use(uiKit).use(pageMessages).use(router)
// Wait for the first page and its language, so that the window does not show an empty frame first.
void Promise.allSettled([router.isReady(), showFirstLanguage()]).then(() => app.mount('#app'))
