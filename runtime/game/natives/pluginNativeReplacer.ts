import type { LauncherApp } from '../../core/LauncherApp.ts'
import { kSettings } from '../../core/registry/keys.ts'
import { getZuluJRE } from '../java/zuluCatalogue.ts'
import type { Platform } from '../versions/platform.ts'
import { VersionService } from '../versions/VersionService.ts'
import { chooseNativesTable, hasReplacement, lacksArmNatives, replaceLibs, type NativesTable } from './replaceLibs.ts'

/** Replaces native libraries, so that the game runs on processors that it does not support itself. */
export async function pluginNativeReplacer(app: LauncherApp) {
  const settings = await app.registry.get(kSettings)
  const logger = app.getLogger('nativeReplacer')
  const versions = await app.registry.get(VersionService)
  const { os: name, arch, osRelease: version } = app.platform
  const platform: Platform = { name, arch, version }

  versions.registerResolver(async (resolved) => {
    const { replaceNatives } = settings
    const { minecraftVersion, javaVersion } = resolved
    // Many users have a 32-bit Java installed, which cannot allocate the memory that mods need.
    if (arch === 'x64') resolved.javaVersion = { ...javaVersion, arch }
    if (lacksArmNatives(minecraftVersion, platform)) {
      const canReplace = !!replaceNatives && hasReplacement(minecraftVersion) && (await hasOwnJava(app, javaVersion.component))
      // Java only loads libraries for its own processor. Windows and macOS on ARM can also run an x64 Java.
      resolved.javaVersion = { ...javaVersion, arch: canReplace ? arch : 'x64' }
      if (!canReplace) return
    }
    if (!replaceNatives) return logger.log('Skip native replacement because it is disabled.')
    const key = chooseNativesTable(minecraftVersion, platform, replaceNatives)
    if (!key) return
    // `natives.json` is large, so it is only imported when needed.
    const { default: tables } = await import('./natives.json', { with: { type: 'json' } })
    replaceLibs(resolved, (tables as Record<string, NativesTable>)[key]!, platform)
  })
}

/** Whether there is a build of the game's Java runtime for this machine's own processor. */
async function hasOwnJava(app: LauncherApp, component: string): Promise<boolean> {
  const { os, arch } = app.platform
  const platform = { os: os === 'osx' ? 'darwin' : 'win32', arch, isMusl: false }
  return getZuluJRE(app, component, platform).then(
    (build) => build.architecture === arch,
    () => false,
  )
}
