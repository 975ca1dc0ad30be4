import type { InjectionKey, Ref } from 'vue'

// Header of the current page. The page sets these values, and the window draws the background behind the header.

/** Whether the header is small, because the user has scrolled down. */
export const kCompact: InjectionKey<Ref<boolean>> = Symbol('Compact')
/** Height of the header, in pixels. 0 without a header. */
export const kHeaderHeight: InjectionKey<Ref<number>> = Symbol('headerHeight')
