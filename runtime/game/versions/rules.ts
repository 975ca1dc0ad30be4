import type { VersionRule } from '#shared/versions/ResolvedVersion'
import { getPlatform, type Platform } from './platform.ts'

/**
 * Whether the rules of a library or an argument allow it on this platform. The last matching rule decides. If none matches, the
 * answer is no.
 * @param features names of the enabled features
 */
export function checkAllowed(rules: VersionRule[] | undefined, platform: Platform = getPlatform(), features: string[] = []): boolean {
  if (!rules?.length) return true
  return rules.findLast((rule) => applies(rule, platform, features))?.action === 'allow'
}

function applies({ os, features: wanted }: VersionRule, platform: Platform, features: string[]): boolean {
  if (os) {
    if (os.name !== platform.name) return false
    if (os.version && !new RegExp(os.version).test(platform.version)) return false
    if (os.arch && (os.arch === 'x86' ? 'ia32' : os.arch) !== platform.arch) return false
  }
  return Object.entries(wanted ?? {}).every(([name, on]) => features.includes(name) === on)
}
