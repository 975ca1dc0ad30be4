import type { JavaRecord } from '#shared/java/JavaRecord'
import type { Settings } from '#shared/state/Settings'
import { tryParseUrl } from '#shared/util/tryParseUrl'
import { getForgeMavens } from '../../../network/download/mirrors.ts'
import { Version } from '../../versions/Version.ts'
import type { MinecraftFolder } from '../../versions/MinecraftFolder.ts'
import type { InstallerOptions } from '../InstallerOptions.ts'
import { chooseInstallerJavas } from '../installerJavas.ts'
import { createMappingHandler } from './createMappingHandler.ts'

interface InstallerTools {
  folder: MinecraftFolder
  settings: Settings
  /** Whether the user's network is in mainland China, where mirrors are faster. */
  inside: boolean
  javas: readonly JavaRecord[]
}

/**
 * Adds the options of installers that run Java programs.
 * @param minecraft version of the game, which has to be installed
 * @param java path of a Java to try first
 */
export async function getForgeInstallOptions(
  { folder, settings, inside, javas }: InstallerTools,
  options: InstallerOptions,
  minecraft: string,
  java?: string,
): Promise<InstallerOptions> {
  const { javaVersion } = await Version.parse(folder, minecraft)
  return {
    ...options,
    mavenHost: getForgeMavens(settings, inside),
    javas: chooseInstallerJavas(javas, javaVersion.majorVersion, java),
    javaArguments: getProxyArguments(settings),
    handler: createMappingHandler(folder, settings, inside, options),
  }
}

/** Java's arguments for the launcher's proxy, which Java does not know by itself. */
function getProxyArguments({ httpProxyEnabled, httpProxy }: Pick<Settings, 'httpProxyEnabled' | 'httpProxy'>): string[] {
  const url = httpProxyEnabled && tryParseUrl(httpProxy)
  if (!url) return ['-Djava.net.useSystemProxies=true']
  const port = url.port || (url.protocol === 'https:' ? 443 : 80)
  return ['http', 'https'].flatMap((scheme) => [`-D${scheme}.proxyHost=${url.hostname}`, `-D${scheme}.proxyPort=${port}`])
}
