import type { VBtn, VBtnGroup, VTextField } from 'vuetify/components'
import type TextComponent from './text/TextComponent.vue'

// Components that templates name without importing them, beside those of the kit.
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
