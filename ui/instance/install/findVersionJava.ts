import type { Instance } from '#shared/instances/Instance'
import { isJavaFor } from '#shared/java/javaChoice'
import type { JavaRecord } from '#shared/java/JavaRecord'
import type { JavaVersion, ResolvedVersion } from '#shared/versions/ResolvedVersion'

/**
 * The path of the Java for a version: the one that the instance names, or one that fits. Without either, it gives what
 * must be installed.
 */
export function findVersionJava(
  instances: readonly Instance[],
  javas: readonly JavaRecord[],
  { javaVersion }: Pick<ResolvedVersion, 'javaVersion'>,
  instancePath: string | undefined,
): string | JavaVersion {
  const chosen = instancePath && instances.find(({ path }) => path === instancePath)?.java
  return chosen || javas.find((java) => java.valid && isJavaFor(javaVersion, java))?.path || javaVersion
}
