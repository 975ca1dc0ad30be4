import type { VBtn, VBtnGroup, VTextField } from 'vuetify/components'
import type TextComponent from './text/TextComponent.vue'

// Types of the components that templates use without an import, in addition to Vuetify's.
declare module 'vue' {
  interface GlobalComponents {
    VBtnBlue: typeof VBtn
    VBtnGreen: typeof VBtn
    VBtnBlack: typeof VBtn
    VTextFieldGreen: typeof VTextField
    VHomeBtnGroup: typeof VBtnGroup
    TextComponent: typeof TextComponent
  }
}
