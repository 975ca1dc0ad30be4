import { useDebounceFn, useEventListener } from '@vueuse/core'
import { computed, onScopeDispose, reactive, shallowReactive, watch, type InjectionKey, type Ref } from 'vue'
import type { Instance, InstanceData, RuntimeVersions } from '#shared/instances/Instance'
import type { InstanceLaunchSettings } from '#shared/schemas/instance'
import type { EditInstanceOptions } from '#shared/services/InstanceService'
import type { GlobalLaunchSettings } from '#shared/schemas/setting'
import { findNameProblem } from '../create/instanceName.ts'
import { kLaunchButton } from '../launch/useLaunchButton.ts'
import type { LaunchSetting } from '../settings/launch/LaunchSetting.ts'
import { injection } from '../shell/models/injection.ts'
import { useGlobalSettings } from '../shell/models/useGlobalSettings.ts'

type InstanceEdit = ReturnType<typeof useInstanceEdit>
export const kInstanceEdit: InjectionKey<InstanceEdit> = Symbol('InstanceEdit')

/** Time without another change after which changed settings are saved, in ms. */
const DELAY = 2000

/** Settings that are saved only when the user clicks "Save". */
interface InstanceForm {
  name: string
  icon: string
  version: string
  runtime: RuntimeVersions
}

/** Settings that are saved automatically. A field with the value undefined makes the instance follow the global setting again. */
type LaunchChanges = InstanceLaunchSettings & Pick<InstanceData, 'java'>

/** Name, icon and versions in `data` are only saved by `save`. All other settings are saved automatically. */
export function useInstanceEdit(instance: Ref<Instance>, edit: (changes: EditInstanceOptions) => Promise<void>, instances: Readonly<Ref<readonly Instance[]>>) {
  const globals = useGlobalSettings()

  const data = reactive(getForm(instance.value))
  const load = () => void Object.assign(data, getForm(instance.value))

  /** Loads the stored settings, except for fields that the user has changed since `before`. */
  function refresh(before: InstanceForm) {
    const stored = getForm(instance.value)
    if (data.name === before.name) data.name = stored.name
    if (data.icon === before.icon) data.icon = stored.icon
    // Versions are only replaced together, as each was chosen to fit the others.
    const isUntouched = data.version === before.version && isEqual(data.runtime, before.runtime)
    if (isUntouched) Object.assign(data, { version: stored.version, runtime: stored.runtime })
  }

  // The record also changes for other reasons, such as the end of a game. The user's changes are then kept.
  watch(instance, (now, before) => (now.path === before.path ? refresh(getForm(before)) : load()), { flush: 'sync' })

  async function save() {
    const sent = getForm(data)
    await edit({ ...sent, instancePath: instance.value.path })
    refresh(sent)
  }

  /** Unsaved settings by the path of their instance, as the user may already have selected another one. */
  const pending = shallowReactive(new Map<string, LaunchChanges>())
  const settings = computed<LaunchChanges>(() => ({ ...instance.value, ...pending.get(instance.value.path) }))

  async function flush() {
    for (const [instancePath, changes] of pending) {
      await edit({ ...changes, instancePath })
      // Changes that were made during this save are saved next time.
      if (pending.get(instancePath) === changes) pending.delete(instancePath)
    }
  }
  const flushSoon = useDebounceFn(flush, DELAY)
  injection(kLaunchButton).usePreclickListener(flush)
  // Save before a context menu opens, as its actions use the saved settings, such as when they duplicate the instance.
  useEventListener(['pagehide', 'contextmenu'], flush, { capture: true })
  onScopeDispose(flush)

  function change(changes: LaunchChanges) {
    const { path } = instance.value
    pending.set(path, { ...pending.get(path), ...changes })
    void flushSoon()
  }

  /**
   * Creates a setting that can follow the global one.
   * @param resets settings that are reset together with this one
   */
  function inherit<Name extends keyof InstanceLaunchSettings, Global extends keyof GlobalLaunchSettings>(
    name: Name,
    global: Global,
    { implies = {}, resets = {} }: { implies?: LaunchChanges; resets?: LaunchChanges } = {},
  ) {
    type Value = GlobalLaunchSettings[Global]
    return reactive({
      value: computed(() => (settings.value[name] as Value | undefined) ?? globals[global].value),
      set: (value: Value) => change({ ...implies, [name]: value }),
      isGlobal: computed(() => settings.value[name] === undefined),
      reset: () => change({ ...resets, [name]: undefined }),
    }) as Required<LaunchSetting<Value>>
  }

  return {
    data,
    isModified: computed(() => !isEqual(getForm(data), getForm(instance.value))),
    hasOtherVersions: computed(() => {
      const { version, runtime } = getForm(instance.value)
      return data.version !== version || !isEqual(data.runtime, runtime)
    }),
    /** Key of the text that explains why the typed name is not possible. The instance's current name is never refused. */
    nameProblem: computed(() => {
      const { name, path } = instance.value
      const others = instances.value.filter((each) => each.path !== path)
      return data.name === name
        ? undefined
        : findNameProblem(
            data.name,
            others.map((each) => each.name),
          )
    }),
    save,
    /** Discards unsaved changes in `data`. */
    load,

    assignMemory: inherit('assignMemory', 'globalAssignMemory', { resets: { minMemory: undefined, maxMemory: undefined } }),
    // These amounts only have an effect if the memory is assigned manually.
    minMemory: inherit('minMemory', 'globalMinMemory', { implies: { assignMemory: true } }),
    maxMemory: inherit('maxMemory', 'globalMaxMemory', { implies: { assignMemory: true } }),
    vmOptions: inherit('vmOptions', 'globalVmOptions'),
    mcOptions: inherit('mcOptions', 'globalMcOptions'),
    prependCommand: inherit('prependCommand', 'globalPrependCommand'),
    preExecuteCommand: inherit('preExecuteCommand', 'globalPreExecuteCommand'),
    fastLaunch: inherit('fastLaunch', 'globalFastLaunch'),
    hideLauncher: inherit('hideLauncher', 'globalHideLauncher'),
    showLog: inherit('showLog', 'globalShowLog'),
    disableAuthlibInjector: inherit('disableAuthlibInjector', 'globalDisableAuthlibInjector'),
    disableElyByAuthlib: inherit('disableElybyAuthlib', 'globalDisableElyByAuthlib'),
    resolution: inherit('resolution', 'globalResolution'),

    /** Path of the chosen Java runtime. Empty for an automatic choice. */
    javaPath: computed({ get: () => settings.value.java ?? '', set: (java) => change({ java }) }),
    /** Environment variables of the instance. The game also gets the global ones. */
    env: computed({ get: () => settings.value.env ?? {}, set: (env) => change({ env }) }),
    globalEnv: globals.globalEnv,
  }
}

function getForm({ name, icon, version, runtime }: InstanceForm): InstanceForm {
  const { minecraft, forge = '', neoForged = '', fabricLoader = '', quiltLoader = '', optifine = '', labyMod = '', liteloader = '' } = runtime
  return {
    name,
    icon,
    version,
    runtime: { minecraft, forge, neoForged, fabricLoader, quiltLoader, optifine, labyMod, liteloader },
  }
}

// Both objects come from `getForm`, so their fields have the same order.
const isEqual = (one: object, other: object) => JSON.stringify(one) === JSON.stringify(other)
