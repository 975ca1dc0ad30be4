import type { InjectionKey, Ref } from 'vue'

/** Whether the menu below the search field is open. */
export const kFocused: InjectionKey<Ref<boolean>> = Symbol('focused')
