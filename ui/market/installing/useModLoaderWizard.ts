import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import type { RuntimeVersions } from '#shared/instances/Instance'
import { HOME_PAGES } from '#shared/network/services'
import { createPromiseSignal, type PromiseSignal } from '#shared/util/promiseSignal'
import { UNKNOWN_VERSION } from '../../instance/mods/compatibility/checkDependencies.ts'
import { BuiltinImages } from '../../kit/BuiltinImages.ts'
import { injection } from '../../shell/models/injection.ts'
import { EMPTY_INSTANCE, kInstance } from '../../shell/models/useInstance.ts'
import { ExplainedFailure } from '../../shell/notifications/ExplainedFailure.ts'
import { isRuntimeWithoutLoader } from '../loaders.ts'
import { addLoader, type InstallModRuntime, useInstallModRuntime } from './installModRuntime.ts'

interface Question {
  loaders: string[]
  instance: string
  runtime: RuntimeVersions
  /** Resolves with the mod loader that was installed, or with undefined when the user refuses to install one. */
  answer: PromiseSignal<string[] | undefined>
}

const CHOICES: Record<string, { title: string; icon: string; url: string } | undefined> = {
  forge: { title: 'Forge', icon: BuiltinImages.forge, url: HOME_PAGES.forge },
  fabric: { title: 'Fabric', icon: BuiltinImages.fabric, url: HOME_PAGES.fabric },
  quilt: { title: 'Quilt', icon: BuiltinImages.quilt, url: HOME_PAGES.quilt },
  neoforge: { title: 'NeoForge', icon: BuiltinImages.neoForged, url: HOME_PAGES.neoForged },
}

/** Lets the user choose a mod loader when a mod is installed into an instance without one. */
export function useModLoaderWizard() {
  const { path, runtime } = injection(kInstance)
  const installRuntime = useInstallModRuntime()
  const question = shallowRef<Question>()
  const wizardError = shallowRef<unknown>()
  const isInstalling = ref(false)

  /** Closes the dialog and continues the installation. After an error the dialog stays open, as another loader may fit. */
  function close(loaders?: string[]) {
    question.value?.answer.resolve(loaders)
    question.value = undefined
  }

  let isAway = false
  onScopeDispose(() => {
    isAway = true
    close()
  })

  async function install(title: string, loader: string) {
    const asked = question.value
    if (!asked || isInstalling.value) return
    isInstalling.value = true
    wizardError.value = undefined
    try {
      const installed = await installRuntime(asked.instance, asked.runtime, [loader])
      if (question.value !== asked) return
      if (installed) close(installed)
      else wizardError.value = { loader: title, minecraft: asked.runtime.minecraft }
    } catch (error) {
      wizardError.value = error
    } finally {
      isInstalling.value = false
    }
  }

  async function ask(instance: string, instanceRuntime: RuntimeVersions, loaders: string[]) {
    // If the user has left the page meanwhile, its dialog cannot ask any more, and the installation would wait forever.
    if (isAway) throw new ExplainedFailure('mod.noModLoaderHint', {})
    // If the user has clicked several mods at once, one dialog asks for the mod loader of all.
    if (question.value?.instance === instance) {
      const given = await question.value.answer
      if (!given || given.some((loader) => loaders.includes(loader))) return given
      throw new ExplainedFailure('mod.noFittingVersion', { minecraft: instanceRuntime.minecraft })
    }
    close()
    wizardError.value = undefined
    const answer = createPromiseSignal<string[] | undefined>()
    question.value = { loaders, instance, runtime: instanceRuntime, answer }
    return answer
  }

  const onInstallModRuntime: InstallModRuntime = async (instancePath, instanceRuntime, loaders) => {
    if (!isRuntimeWithoutLoader(instanceRuntime)) return []
    // Old files on CurseForge name no mod loader, but only "client" or "server".
    const named = loaders.filter((name) => name !== 'client' && name !== 'server')
    const choices = named.length ? named.filter((name) => CHOICES[name]) : Object.keys(CHOICES)
    return choices.length ? ask(instancePath, instanceRuntime, choices) : []
  }

  return {
    /** Whether the dialog is open. Closing it means that the user refuses to install a mod loader. */
    wizardModel: computed({ get: () => !!question.value, set: (isOpen) => !isOpen && close() }),
    wizardModItems: computed(() => {
      const { loaders = [], runtime = EMPTY_INSTANCE.runtime } = question.value ?? {}
      return loaders.flatMap((loader) => {
        const choice = CHOICES[loader]
        // The version of the mod loader is unknown here, as it is only looked up once the user has chosen the loader.
        return choice ? [{ ...choice, runtime: addLoader(runtime, loader, UNKNOWN_VERSION), onSelect: () => install(choice.title, loader) }] : []
      })
    }),
    wizardError,
    isInstalling,
    onInstallModRuntime,
    /** Asks for a mod loader if the instance has none. Resolves with true when it still has none for the mod, as the user has refused. */
    async wizardHandleOnEnable({ modLoaders }: { modLoaders: string[] }, instancePath = path.value): Promise<true | undefined> {
      return (await onInstallModRuntime(instancePath, runtime.value, modLoaders)) ? undefined : true
    },
  }
}
