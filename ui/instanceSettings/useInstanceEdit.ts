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

/** How long to wait for the next change before all are saved, in milliseconds. */
const DELAY = 2000

/** What is only saved when the user says so. */
interface InstanceForm {
  name: string
  icon: string
  version: string
  runtime: RuntimeVersions
}

/** What is saved by itself. A member that is there without a value makes the instance follow the global setting again. */
type LaunchChanges = InstanceLaunchSettings & Pick<InstanceData, 'java'>

/**
 * The settings of the selected instance. Name, icon and versions wait in `data` for `save`. All others show a change at
 * once and save it by themselves.
 */
export function useInstanceEdit(instance: Ref<Instance>, edit: (changes: EditInstanceOptions) => Promise<void>, instances: Readonly<Ref<readonly Instance[]>>) {
  const globals = useGlobalSettings()

  const data = reactive(getForm(instance.value))
  const load = () => void Object.assign(data, getForm(instance.value))

  /** Takes over what is stored now, but for that which is no longer as it was `before`: the user is at it. */
  function refresh(before: InstanceForm) {
    const stored = getForm(instance.value)
    if (data.name === before.name) data.name = stored.name
    if (data.icon === before.icon) data.icon = stored.icon
    // Each of the versions was chosen to fit the others.
    const isUntouched = data.version === before.version && isEqual(data.runtime, before.runtime)
    if (isUntouched) Object.assign(data, { version: stored.version, runtime: stored.runtime })
  }

  // A record changes for many reasons, such as the end of a game.
  watch(instance, (now, before) => (now.path === before.path ? refresh(getForm(before)) : load()), { flush: 'sync' })

  async function save() {
    const sent = getForm(data)
    await edit({ ...sent, instancePath: instance.value.path })
    refresh(sent)
  }

  /** By the path of the instance, because the user may have gone on to the next one. */
  const pending = shallowReactive(new Map<string, LaunchChanges>())
  const settings = computed<LaunchChanges>(() => ({ ...instance.value, ...pending.get(instance.value.path) }))

  async function flush() {
    for (const [instancePath, changes] of pending) {
      await edit({ ...changes, instancePath })
      // What has been changed meanwhile waits for its own turn.
      if (pending.get(instancePath) === changes) pending.delete(instancePath)
    }
  }
  const flushSoon = useDebounceFn(flush, DELAY)
  injection(kLaunchButton).usePreclickListener(flush)
  // What is chosen from a menu, such as to duplicate the game, is done to what is saved.
  useEventListener(['pagehide', 'contextmenu'], flush, { capture: true })
  onScopeDispose(flush)

  function change(changes: LaunchChanges) {
    const { path } = instance.value
    pending.set(path, { ...pending.get(path), ...changes })
    void flushSoon()
  }

  /** @param resets what else goes when the instance follows the global setting again */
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
    /** Whether there is something to `save`. */
    isModified: computed(() => !isEqual(getForm(data), getForm(instance.value))),
    /** Whether the game would start with other versions once that is saved. */
    hasOtherVersions: computed(() => {
      const { version, runtime } = getForm(instance.value)
      return data.version !== version || !isEqual(data.runtime, runtime)
    }),
    /** The message that says why the instance cannot get the name that was typed. The one that it has is never refused. */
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
    /** Drops what is not saved. */
    load,

    assignMemory: inherit('assignMemory', 'globalAssignMemory', { resets: { minMemory: undefined, maxMemory: undefined } }),
    // An amount counts only where the user assigns the memory.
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

    /** The Java that the user chose; empty for an automatic choice. */
    javaPath: computed({ get: () => settings.value.java ?? '', set: (java) => change({ java }) }),
    /** The variables of the instance alone. Its game gets them together with the global ones. */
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

// Both come from `getForm`, so their members stand in the same order.
const isEqual = (one: object, other: object) => JSON.stringify(one) === JSON.stringify(other)
