import { createApp } from 'vue'
import '../kit/look.css'
import { ignoreDoubleClicks } from '../kit/keyboard/ignoreDoubleClicks.ts'
import { uiKit } from '../kit/uiKit.ts'
import { pageMessages } from '../messages/pageMessages.ts'
import { reportFailures } from '../shell/notifications/pageFailure.ts'
import LogWindow from './LogWindow.vue'

ignoreDoubleClicks()
const app = createApp(LogWindow)
reportFailures(app)
app.use(uiKit).use(pageMessages).mount('#app')
