import { createApp } from 'vue'
import '../kit/look.css'
import { uiKit } from '../kit/uiKit.ts'
import MigrationWindow from './MigrationWindow.vue'

createApp(MigrationWindow).use(uiKit).mount('#app')
