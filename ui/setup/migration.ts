import { createApp } from 'vue'
import '../kit/look.css'
import { keepAim } from '../kit/keyboard/keepAim.ts'
import { uiKit } from '../kit/uiKit.ts'
import { pageMessages } from '../messages/pageMessages.ts'
import MigrationWindow from './MigrationWindow.vue'

keepAim()
createApp(MigrationWindow).use(uiKit).use(pageMessages).mount('#app')
