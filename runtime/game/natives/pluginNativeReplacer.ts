import type { LauncherApp } from '../../core/LauncherApp.ts'
import { kSettings } from '../../core/registry/keys.ts'
import type { Platform } from '../versions/platform.ts'
import { VersionService } from '../versions/VersionService.ts'
import { chooseNativesTable, replaceLibs, type NativesTable } from './replaceLibs.ts'

/** Lets the game run on processors for which it has no native libraries. */
export async function pluginNativeReplacer(app: LauncherApp) {
  const settings = await app.registry.get(kSettings)
  const logger = app.getLogger('nativeReplacer')
  const versions = await app.registry.get(VersionService)
  const { os: name, arch, osRelease: version } = app.platform
  const platform: Platform = { name, arch, version }

  versions.registerResolver(async (resolved) => {
    const { replaceNatives } = settings
    if (!replaceNatives) return logger.log('Skip native replacement because it is disabled.')
    const key = chooseNativesTable(resolved.minecraftVersion, platform, replaceNatives)
    if (!key) return
    // Few machines need it, and it is large.
    const { default: tables } = await import('./natives.json', { with: { type: 'json' } })
    replaceLibs(resolved, (tables as Record<string, NativesTable>)[key]!, platform)
  })
}
