import { computed, provide, ref, toValue, type MaybeRefOrGetter } from 'vue'
import type { RuntimeVersions } from '#shared/instances/Instance'
import { AnswerError, readText } from '#shared/network/readJson'
import { OPTIFINE } from '#shared/network/services'
import type { OptifineVersion } from '#shared/services/InstallService'
import { InstallServiceKey, InstanceServiceKey } from '#shared/services/keys'
import type { ProjectEntry } from '../../content/ProjectEntry.ts'
import type { ModFile } from '../../instance/mods/ModFile.ts'
import { optifineVersions } from '../../instance/versionLists/versionLists.ts'
import { describeEntry } from '../../market/panel/describeEntry.ts'
import { kSelectedVersion, type ProjectDetail, type ProjectVersion } from '../../market/panel/ProjectDetail.ts'
import { useMarkdown } from '../../market/text/useMarkdown.ts'
import { useCachedFetch } from '../../shell/cache/fetchCache.ts'
import { ExplainedFailure } from '../../shell/notifications/ExplainedFailure.ts'
import { useService } from '../../shell/services/useService.ts'

const getName = ({ type, patch }: OptifineVersion) => `${type}_${patch}`
const getId = (build: OptifineVersion) => `${build.mcversion}_${getName(build)}`

interface OptifineOptions {
  mod: MaybeRefOrGetter<ProjectEntry<ModFile>>
  instancePath: MaybeRefOrGetter<string>
  runtime: MaybeRefOrGetter<RuntimeVersions>
  uninstall(files: ModFile[]): unknown
  /** Deletes old files of OptiFine after a new one has been installed. */
  removeOld(files: ModFile[], instancePath: string, successor: string): unknown
}

/** Lists the builds of OptiFine, and installs them: into the instance's version, or as a mod when the instance has Forge. */
export function useOptifineProject({ mod, instancePath, runtime, uninstall, removeOld }: OptifineOptions) {
  const { editInstance } = useService(InstanceServiceKey)
  const { installOptifineAsMod } = useService(InstallServiceKey)
  const { render } = useMarkdown()
  const { data: all, error, isValidating: loadingVersions } = useCachedFetch(optifineVersions)

  const selectedVersion = ref<ProjectVersion>()
  provide(kSelectedVersion, selectedVersion)
  const installed = computed(() => toValue(mod).installed)

  const home = useCachedFetch({
    key: '/optifine-home',
    async fetcher(signal) {
      const response = await fetch(`${OPTIFINE}/home`, { signal })
      if (!response.ok) throw new AnswerError(`Failed to load ${OPTIFINE}/home`, OPTIFINE, response.status)
      const page = new DOMParser().parseFromString(await response.text(), 'text/html')
      return page.querySelector('.content')?.innerHTML ?? ''
    },
  })
  const detail = computed((): ProjectDetail => ({
    ...describeEntry(toValue(mod)),
    url: `${OPTIFINE}/home`,
    htmlContent: home.data.value || '',
  }))

  const isAmongMods = (build: OptifineVersion) => installed.value[0]?.version === getName(build)
  const isInstalled = (build: OptifineVersion) => isAmongMods(build) || toValue(runtime).optifine === getName(build)
  /** Name of the instance's mod loader, if OptiFine does not run with it. */
  const excludingLoader = computed(() => {
    const { fabricLoader, quiltLoader, labyMod } = toValue(runtime)
    return fabricLoader ? 'Fabric' : quiltLoader ? 'Quilt' : labyMod ? 'LabyMod' : undefined
  })
  /** Builds of OptiFine for the instance's version of the game, newest first. */
  const builds = computed(() => {
    const fitting = (all.value ?? []).filter(({ mcversion }) => mcversion.replace(/\.0$/, '') === toValue(runtime).minecraft)
    return fitting.filter((build) => !excludingLoader.value || isInstalled(build)).reverse()
  })
  /** Why the builds of OptiFine could not be loaded. Irrelevant for instances that cannot use any. */
  const versionsError = computed(() => (all.value || excludingLoader.value ? undefined : error.value))
  const getVersionId = (build: OptifineVersion) => (isAmongMods(build) ? installed.value[0].path : getId(build))
  const selectedBuild = computed(() => builds.value.find((build) => getVersionId(build) === selectedVersion.value?.id))
  const changelog = useCachedFetch({
    key: () => selectedBuild.value && `/optifine-changelog/${getId(selectedBuild.value)}`,
    async fetcher(signal) {
      const text = await readText(await fetch(`${OPTIFINE}/changelog?f=OptiFine_${getId(selectedBuild.value!)}.jar`, { signal }), OPTIFINE)
      // Keep only the changes of this build. Those of earlier builds follow after the first empty line.
      return render(text.split('\r\n\r\n')[0]!)
    },
  })

  const versions = computed(() =>
    builds.value.map((build): ProjectVersion => {
      const name = getName(build)
      return {
        id: getVersionId(build),
        name,
        version: name,
        type: 'release',
        installed: isInstalled(build),
        downloadCount: 0,
        loaders: ['vanilla', 'forge'],
        minecraftVersion: build.mcversion,
        createdDate: '',
        changelog: build === selectedBuild.value ? changelog.data.value : undefined,
        changelogLoading: changelog.isValidating.value,
      }
    }),
  )

  const obstacle = computed(() => excludingLoader.value && new ExplainedFailure('optifineVersion.excluded', { loader: excludingLoader.value }))

  const updating = ref(false)
  async function install({ id }: ProjectVersion) {
    const build = builds.value.find((each) => getId(each) === id)
    if (!build) return
    updating.value = true
    try {
      // If OptiFine is part of the instance's version, replace it there: a second OptiFine among the mods would be loaded, too.
      if (toValue(runtime).forge && !toValue(runtime).optifine) {
        const [path, successor] = [toValue(instancePath), `OptiFine-${id}.jar`]
        const older = installed.value.filter(({ fileName }) => fileName !== successor)
        await installOptifineAsMod({ ...build, instancePath: path })
        if (older.length) await removeOld(older, path, successor)
      } else {
        await setOptifine(getName(build))
      }
    } finally {
      updating.value = false
    }
  }

  const setOptifine = (optifine: string) => editInstance({ instancePath: toValue(instancePath), runtime: { ...toValue(runtime), optifine } })

  /** Removes every installed build of OptiFine, as the game would still load another one. */
  function remove() {
    if (toValue(runtime).optifine) void setOptifine('')
    if (installed.value.length) void uninstall(installed.value)
  }

  return { detail, versions, versionsError, loading: home.isValidating, loadingVersions, selectedVersion, updating, obstacle, install, remove }
}
