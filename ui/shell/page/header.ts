import type { InjectionKey, Ref } from 'vue'

// What the page on screen says of its header. The frame paints the ground behind it.

/** Whether the header has made itself small, because the user has scrolled down. */
export const kCompact: InjectionKey<Ref<boolean>> = Symbol('Compact')
/** In pixels; 0 without a header. */
export const kHeaderHeight: InjectionKey<Ref<number>> = Symbol('headerHeight')
