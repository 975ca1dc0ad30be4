import { createVuetify } from 'vuetify'
import { VBtn } from 'vuetify/components/VBtn'
import { VBtnGroup } from 'vuetify/components/VBtnGroup'
import { VTextField } from 'vuetify/components/VTextField'
import { aliases, md } from 'vuetify/iconsets/md'
import { en, ru, zhHans } from 'vuetify/locale'
import { tarqIcons } from './tarqIcons.ts'

const FONTS = {
  'font-heading': "'Rubik Variable', 'Rubik Variable Others', sans-serif",
  'font-body': "'Inter Variable', 'Inter Variable Others', sans-serif",
  'font-item-title': 'var(--v-font-heading)',
  'font-item-subtitle': 'var(--v-font-body)',
}

/** Icons of checkboxes, the same as in `SettingItemCheckbox`. */
const BOXES = { checkboxOn: 'tarq:checkboxTrue', checkboxOff: 'tarq:checkbox', checkboxIndeterminate: 'tarq:checkboxPartly' }

/** Vuetify for all windows, with the launcher's colours and defaults. `look.css` tells how to use it. */
export const uiKit = createVuetify({
  aliases: { VBtnBlue: VBtn, VBtnGreen: VBtn, VBtnBlack: VBtn, VTextFieldGreen: VTextField, VHomeBtnGroup: VBtnGroup },
  defaults: {
    VBtnBlue: { variant: 'tonal', class: 'v-btn-blue' },
    VBtnGreen: { variant: 'tonal', class: 'v-btn-green' },
    VBtnBlack: { variant: 'tonal', class: 'v-btn-black' },
    VTextFieldGreen: { variant: 'outlined', class: 'v-text-field-green' },
    VHomeBtnGroup: { class: 'v-home-group', VBtn: { variant: 'tonal', class: 'v-home-btn' } },

    VBtn: { variant: 'text' },
    VCard: { variant: 'flat', border: true },
    VList: { bgColor: 'transparent' },
    // Menus do not close themselves when the user goes back to another page, as `closeOnBack.ts` does this faster.
    VMenu: { closeOnBack: false, VList: { bgColor: 'surface-bright' } },
    VDialog: { closeOnBack: false },
    VTextField: { variant: 'outlined', density: 'comfortable', hideDetails: 'auto' },
    VSelect: { variant: 'outlined', density: 'comfortable', hideDetails: 'auto', hideNoData: true },
    VTextarea: { variant: 'outlined', density: 'comfortable', hideDetails: 'auto' },
    VNumberInput: { variant: 'outlined', density: 'comfortable', hideDetails: 'auto', controlVariant: 'hidden' },
    VCheckbox: { color: 'primary', hideDetails: 'auto' },
    VSwitch: { color: 'primary', hideDetails: 'auto' },
    VProgressLinear: { color: 'primary' },
    VAlert: { variant: 'tonal' },
    VAvatar: { rounded: 'sm' },
    // Screen readers skip pictures by default, as most stand next to a text that says the same.
    VImg: { alt: '' },
  },
  icons: { defaultSet: 'md', aliases: { ...aliases, ...BOXES }, sets: { md, tarq: tarqIcons } },
  locale: { locale: 'en', messages: { en, ru, zhHans } },
  theme: {
    // The host sets the pages' `prefers-color-scheme` to the theme from the settings.
    defaultTheme: 'system',
    variations: { colors: ['primary'], lighten: 0, darken: 1 },
    themes: {
      dark: {
        dark: true,
        colors: {
          background: '#131516',
          surface: '#1b1e20',
          'surface-light': '#24282b',
          'surface-bright': '#2c3135',
          'surface-variant': '#343a3f',
          'on-surface-variant': '#e8ebed',
          primary: '#2a8338',
          secondary: '#7f8c9a',
          success: '#4fb35c',
          info: '#4a9fe0',
          warning: '#eda03a',
          error: '#ea6259',
          blue: '#2f74b8',
          black: '#0c0d0e',
          grey: '#59636d',
          'progress-bg': '#223d01',
        },
        variables: { ...FONTS, 'border-opacity': 0.1 },
      },
      light: {
        dark: false,
        colors: {
          background: '#f2f4f5',
          surface: '#ffffff',
          'surface-light': '#f2f4f5',
          'surface-bright': '#ffffff',
          'surface-variant': '#3a4147',
          'on-surface-variant': '#ffffff',
          primary: '#2e7d32',
          secondary: '#5d6875',
          success: '#2e7d32',
          info: '#1c6fb5',
          warning: '#a35a00',
          error: '#c03028',
          blue: '#2f74b8',
          black: '#22272b',
          grey: '#8b96a1',
          'progress-bg': '#cfe3cd',
        },
        variables: { ...FONTS, 'medium-emphasis-opacity': 0.7 },
      },
    },
  },
})
