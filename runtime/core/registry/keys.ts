import type { Settings } from '#shared/state/Settings'
import type { SharedState } from '#shared/state/StateClass'
import type { LauncherApp } from '../LauncherApp.ts'
import type { InjectionKey } from './ObjectFactory.ts'

/** Joins path segments below a fixed folder. */
export type PathResolver = (...parts: string[]) => string

export const LauncherAppKey: InjectionKey<LauncherApp> = Symbol('LauncherAppKey')
/** Resolves paths in the game data folder. */
export const kGameDataPath: InjectionKey<PathResolver> = Symbol('gameDataPath')
/** Resolves paths in the folder for temporary files, which may be deleted at any time. */
export const kTempDataPath: InjectionKey<PathResolver> = Symbol('tempDataPath')
export const kSettings: InjectionKey<SharedState<Settings>> = Symbol('settings')
