/*
 * Turns an install instruction into translatable messages, one for each kind of lack that it
 * reports. The order of the checks is the order of the messages, so moving a line changes which
 * comes first. Nothing is translated here: callers get keys and placeholder values.
 */
import { composeVersionId } from '#shared/versions/composeVersionId'
import type { InstallInstruction } from '../instance/install/InstallInstruction.ts'

/** Key of a translation, with the values of its placeholders. A `count` selects the singular or plural. */
export interface Message {
  key: string
  args?: Record<string, unknown>
}

export interface Issue {
  title: Message
  description: Message
}

/** Returns messages about everything that an instance lacks, the most important first. */
export function getInstallIssues(instruction: InstallInstruction): Issue[] {
  const { runtime, resolvedVersion, java, profile, jar, libriares, assets, assetIndex, forge, optifine } = instruction
  const issues: Issue[] = []
  const add = (name: string, args?: Message['args']) =>
    issues.push({ title: { key: `diagnosis.${name}.name`, args }, description: { key: `diagnosis.${name}.message` } })

  // There is no resolved version to name here, so the name is composed from the wanted runtime,
  // such as "1.20.1-fabric0.15".
  if (!resolvedVersion) add('missingVersion', { version: composeVersionId(runtime) })
  if (java) add('missingJava')
  if (profile) add('badInstall', { version: resolvedVersion })
  if (jar) add(jar.type === 'corrupted' ? 'corruptedVersionJar' : 'missingVersionJar', { version: jar.version })
  if (libriares) {
    // A list that is present must not be empty, as its first entry is read for the name.
    const args = { count: libriares.length, name: libriares[0]!.library.path }
    // One corrupted file among missing ones is enough for the "corrupted" message, while the count
    // covers both kinds.
    add(libriares.some(({ type }) => type === 'corrupted') ? 'corruptedLibraries' : 'missingLibraries', args)
  }
  if (assets) {
    const args = { count: assets.length, name: assets[0]!.asset.name }
    add(assets.some(({ type }) => type === 'corrupted') ? 'corruptedAssets' : 'missingAssets', args)
  }
  if (assetIndex) add(assetIndex.type === 'corrupted' ? 'corruptedAssetsIndex' : 'missingAssetsIndex', { version: assetIndex.version })
  if (forge || optifine) add('badInstall', { version: resolvedVersion })
  return issues
}
