import { createApp } from 'vue'
import '../kit/look.css'
import { uiKit } from '../kit/uiKit.ts'
import { pageMessages } from '../messages/pageMessages.ts'
import MigrationWindow from './MigrationWindow.vue'

createApp(MigrationWindow).use(uiKit).use(pageMessages).mount('#app')
