/*
 * Starts the page of the multiplayer window: page-wide handlers first, then the app with its
 * failure reports and plugins.
 */
import { createApp } from 'vue'
import '../kit/look.css'
import { ignoreDoubleClicks } from '../kit/keyboard/ignoreDoubleClicks.ts'
import { restoreLostFocus } from '../kit/keyboard/restoreLostFocus.ts'
import { nameDialogs } from '../kit/nameDialogs.ts'
import { uiKit } from '../kit/uiKit.ts'
import { showFirstLanguage } from '../messages/firstLanguage.ts'
import { pageMessages } from '../messages/pageMessages.ts'
import { preventContentDrag } from '../shell/drop/preventContentDrag.ts'
import { reportFailures } from '../shell/notifications/pageFailure.ts'
import MultiplayerWindow from './MultiplayerWindow.vue'

preventContentDrag()
ignoreDoubleClicks()
restoreLostFocus()
nameDialogs()
const app = createApp(MultiplayerWindow)
reportFailures(app)
app.use(uiKit).use(pageMessages)
// Mounting waits for the first language. If that promise is rejected, the window stays without
// content.
void showFirstLanguage().then(() => app.mount('#app'))
