import type { Instance } from '#shared/instances/Instance'
import { isJavaFor } from '#shared/java/javaChoice'
import type { JavaRecord } from '#shared/java/JavaRecord'
import type { JavaVersion, ResolvedVersion } from '#shared/versions/ResolvedVersion'

/**
 * Returns the path of the Java for a version: the instance's own choice, or else a suitable one. If there is neither, returns the Java that
 * has to be installed.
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
