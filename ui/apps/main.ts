/*
 * Starts the page of the browse window.
 */
import { createApp } from 'vue'
import '../kit/look.css'
import { hideBrokenPictures } from '../kit/hideBrokenPictures.ts'
import { ignoreDoubleClicks } from '../kit/keyboard/ignoreDoubleClicks.ts'
import { uiKit } from '../kit/uiKit.ts'
import { pageMessages } from '../messages/pageMessages.ts'
import { reportFailures } from '../shell/notifications/pageFailure.ts'
import BrowseWindow from './BrowseWindow.vue'

hideBrokenPictures()
ignoreDoubleClicks()
const app = createApp(BrowseWindow)
// Comes before mounting, so that it is already in place when the first components are set up.
reportFailures(app)
app.use(uiKit).use(pageMessages).mount('#app')
