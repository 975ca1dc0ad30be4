import { watch } from 'vue'
import { ModpackServiceKey } from '#shared/services/keys'
import { injection } from '../shell/models/injection.ts'
import { kInstance } from '../shell/models/useInstance.ts'
import { useService } from '../shell/services/useService.ts'

/** Gives the selected game its updates when the market was away while it was made of its modpack. */
export function useLateUpstream() {
  const { instance } = injection(kInstance)
  const { findUpstream } = useService(ModpackServiceKey)
  const getUnknown = () => (instance.value.modpackPath && !instance.value.upstream ? instance.value.path : '')
  watch(getUnknown, (path) => path && void findUpstream(path), { immediate: true })
}
