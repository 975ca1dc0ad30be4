import { createApp } from 'vue'
import '../kit/look.css'
import { keepAim } from '../kit/keyboard/keepAim.ts'
import { keepFocus } from '../kit/keyboard/keepFocus.ts'
import { nameDialogs } from '../kit/nameDialogs.ts'
import { uiKit } from '../kit/uiKit.ts'
import { showFirstLanguage } from '../messages/firstLanguage.ts'
import { pageMessages } from '../messages/pageMessages.ts'
import { keepContentInPlace } from '../shell/drop/keepContentInPlace.ts'
import { reportFailures } from '../shell/notifications/pageFailure.ts'
import MultiplayerWindow from './MultiplayerWindow.vue'

// Entry point of the window that connects players.

keepContentInPlace()
keepAim()
keepFocus()
nameDialogs()
const app = createApp(MultiplayerWindow)
reportFailures(app)
app.use(uiKit).use(pageMessages)
void showFirstLanguage().then(() => app.mount('#app'))
