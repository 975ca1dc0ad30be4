/*
 * Starts the migration window's page: the plugins are installed before mounting, so the first
 * rendering can already use them.
 */
import { createApp } from 'vue'
import '../kit/look.css'
import { ignoreDoubleClicks } from '../kit/keyboard/ignoreDoubleClicks.ts'
import { uiKit } from '../kit/uiKit.ts'
import { pageMessages } from '../messages/pageMessages.ts'
import MigrationWindow from './MigrationWindow.vue'

ignoreDoubleClicks()
createApp(MigrationWindow).use(uiKit).use(pageMessages).mount('#app')
