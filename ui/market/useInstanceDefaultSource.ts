import { useLocalStorage } from '@vueuse/core'
import type { InjectionKey, Ref } from 'vue'

type MarketSource = 'modrinth' | 'curseforge'

export const kInstanceDefaultSource: InjectionKey<Ref<MarketSource>> = Symbol('InstanceDefaultSource')

export const useInstanceDefaultSource = (instancePath: Ref<string>): Ref<MarketSource> =>
  useLocalStorage<MarketSource>(() => `instanceDefaultSource?instance=${instancePath.value}`, 'modrinth', { writeDefaults: false })
