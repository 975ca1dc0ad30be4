/*
 * Turns a requested change of an instance into an installation and a preview of its file updates,
 * then installs the part that the user accepts. `prepare` builds the installation from a list of
 * updates, an FTB manifest or another modpack, and `apply` takes that result back together with
 * the accepted paths. Nothing is kept between the two calls, so the caller has to hold the
 * prepared change.
 */
import type { RuntimeVersions } from '#shared/instances/Instance'
import type { ModpackEdit } from '#shared/instances/InstanceFile'
import { matchPaths } from '#shared/instances/switchedMods'
import { waitModpackFiles } from '#shared/modpacks/waitModpackFiles'
import { InstanceInstallServiceKey, ModpackServiceKey } from '#shared/services/keys'
import type { InstallInstanceFilesOptions, InstanceFileUpdate } from '#shared/services/InstanceInstallService'
import type { InstanceChange } from '../../shell/dialogs/DialogParameters.ts'
import { injection } from '../../shell/models/injection.ts'
import { kInstances } from '../../shell/models/useInstances.ts'
import { kJavaContext } from '../../shell/models/useJavaContext.ts'
import { useService } from '../../shell/services/useService.ts'
import { getFTBInstanceConfig } from './getFTBInstanceConfig.ts'

type Installation = Extract<InstallInstanceFilesOptions, { kind: 'market' | 'update' }>

/**
 * Pairs the installation with its preview, because `apply` may need both: the untouched paths of a
 * modpack update are worked out from `updates`.
 */
export interface PreparedChange {
  installation: Installation
  updates: InstanceFileUpdate[]
}

/** Prepares a change of an instance's files, and applies as much of it as the user wants. */
export function useInstanceChange() {
  const { instances } = injection(kInstances)
  const { all: javas } = injection(kJavaContext)
  const { openModpack } = useService(ModpackServiceKey)
  const { previewInstanceFiles, installInstanceFiles } = useService(InstanceInstallServiceKey)

  async function prepare(change: InstanceChange): Promise<PreparedChange> {
    const { instancePath: path } = change
    if (change.type === 'updates') {
      const { id, files, oldFiles } = change
      return preview({ kind: 'market', path, id, files, oldFiles })
    }
    const { upstream } = change
    if (change.type === 'ftb') {
      const [{ runtime }, files] = getFTBInstanceConfig(change.newManifest, javas.value)
      return preview({ kind: 'update', path, files, upstream, edit: toEdit(path, runtime, change.newManifest.name) })
    }
    const modpack = await openModpack(change.modpack)
    const { runtime, modpackVersion } = modpack.config!
    const files = await waitModpackFiles(modpack)
    return preview({ kind: 'update', path, files, upstream, edit: toEdit(path, runtime!, modpackVersion) })
  }
  const preview = async (installation: Installation): Promise<PreparedChange> => ({ installation, updates: await previewInstanceFiles(installation) })

  /** Returns the versions that an instance gets from a modpack. Mod loaders that the modpack does not name are removed. */
  function toEdit(path: string, versions: Partial<RuntimeVersions>, modpackVersion?: string): ModpackEdit {
    // An instance that is not in the list gives an empty version here, which matters only if the
    // modpack names no game version either.
    const present = instances.value.find((instance) => instance.path === path)?.runtime.minecraft ?? ''
    // Loaders that are missing become empty strings instead of staying undefined. A modpack with
    // only `fabricLoader: '0.15'` thus gives `forge: ''`, `quiltLoader: ''` and `neoForged: ''`.
    const { minecraft, forge = '', fabricLoader = '', quiltLoader = '', neoForged = '' } = versions
    return { modpackVersion, runtime: { minecraft: minecraft || present, forge, fabricLoader, quiltLoader, neoForged } }
  }

  /**
   * Installs the change.
   * @param wanted paths of the files that may be changed
   */
  async function apply({ installation, updates }: PreparedChange, wanted: ReadonlySet<string>) {
    if (installation.kind === 'market') {
      // Both lists go through the same matcher, as a rejected path has to drop out of the old
      // files as well as the new ones.
      const isWanted = matchPaths([...wanted])
      const { files, oldFiles = [] } = installation
      return installInstanceFiles({ ...installation, files: files.filter(isWanted), oldFiles: oldFiles.filter(isWanted) })
    }
    // A modpack update keeps its full list of files and names the exceptions instead. If the
    // preview lists a, b and c and only a is wanted, `untouched` holds b and c. A file that the
    // preview does not list cannot be excluded this way.
    const untouched = updates.map(({ file }) => file.path).filter((each) => !wanted.has(each))
    return installInstanceFiles({ ...installation, untouched })
  }

  return { prepare, apply }
}
