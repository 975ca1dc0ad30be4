import { useLocalStorage } from '@vueuse/core'
import { inject, type InjectionKey, type Ref } from 'vue'

export const kStreamerMode: InjectionKey<Ref<boolean>> = Symbol('streamerMode')

/** Whether names and addresses of accounts are hidden, for users who stream their screen. */
export const useStreamerMode = () => inject(kStreamerMode, () => useLocalStorage('streamerMode', false, { writeDefaults: false }), true)
