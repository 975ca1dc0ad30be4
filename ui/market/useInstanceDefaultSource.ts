/*
 * Keeps one preferred market per instance in local storage.
 */
import { useLocalStorage } from '@vueuse/core'
import type { InjectionKey, Ref } from 'vue'
import type { MarketName } from '#shared/market/MarketType'

export const kInstanceDefaultSource: InjectionKey<Ref<MarketName>> = Symbol('InstanceDefaultSource')

/**
 * The key is a getter, so it follows the instance's path. Until a market is stored, the value is
 * "modrinth".
 */
export const useInstanceDefaultSource = (instancePath: Ref<string>): Ref<MarketName> =>
  useLocalStorage<MarketName>(() => `instanceDefaultSource?instance=${instancePath.value}`, 'modrinth', { writeDefaults: false })
