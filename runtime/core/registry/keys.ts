import type { Settings } from '#shared/state/Settings'
import type { SharedState } from '#shared/state/StateClass'
import type { LauncherApp } from '../LauncherApp.ts'
import type { InjectionKey } from './ObjectFactory.ts'

/** Joins its arguments below one folder. */
export type PathResolver = (...parts: string[]) => string

export const LauncherAppKey: InjectionKey<LauncherApp> = Symbol('LauncherAppKey')
/** Paths below the game data folder. */
export const kGameDataPath: InjectionKey<PathResolver> = Symbol('gameDataPath')
/** Paths below the folder for files that may be deleted at any time. */
export const kTempDataPath: InjectionKey<PathResolver> = Symbol('tempDataPath')
export const kSettings: InjectionKey<SharedState<Settings>> = Symbol('settings')
