import { computed, reactive, watch, type Ref } from 'vue'
import type { GameProfileAndTexture } from '#shared/accounts/UserProfile'
import { UserServiceKey } from '#shared/services/keys'
import { useService } from '../../shell/services/useService.ts'
import STEVE_SKIN from '../../assets/steve_skin.png'

/** The cape that others see. */
const findCape = ({ capes, textures }: GameProfileAndTexture): string => (capes ? capes.find(({ state }) => state === 'ACTIVE')?.url : textures.CAPE?.url) ?? ''

/** How a player looks, and is about to look: changes are only tried on until they are saved. */
export function useUserSkin(userId: Ref<string>, profile: Ref<GameProfileAndTexture>) {
  const { uploadSkin } = useService(UserServiceKey)
  const edit = reactive({
    skin: '',
    cape: '',
    slim: false,
    /** Whether the width of the arms is still to be found out, from a skin that was just chosen. */
    inferModelType: false,
  })

  const worn = computed(() => {
    const { SKIN } = profile.value.textures
    return { skin: SKIN.url || STEVE_SKIN, slim: SKIN.metadata?.model === 'slim', cape: findCape(profile.value) }
  })
  const reset = () => void Object.assign(edit, worn.value, { inferModelType: false })
  // Not for every new record: each refresh of the account brings one, also while the player tries something on.
  watch([() => worn.value.skin, () => worn.value.slim, () => worn.value.cape], reset, { immediate: true })

  /** The launcher's own picture stands in for a missing skin, and is nobody's to wear. */
  const hasSkin = computed(() => edit.skin !== STEVE_SKIN)
  const isSkinChanged = computed(() => hasSkin.value && (edit.skin !== worn.value.skin || edit.slim !== worn.value.slim))
  const isCapeChanged = computed(() => edit.cape !== worn.value.cape)
  const canUpload = (texture: 'skin' | 'cape') => profile.value.uploadable?.includes(texture) ?? true

  return {
    edit,
    hasSkin,
    canUploadSkin: computed(() => canUpload('skin')),
    canUploadCape: computed(() => canUpload('cape')),
    modified: computed(() => isSkinChanged.value || isCapeChanged.value),
    reset,
    /** Puts on another skin, to look at it. */
    tryOn: (skin: string) => void Object.assign(edit, { skin, inferModelType: true }),
    /** Puts the worn skin back on. A cape that was chosen stays. */
    takeOff: () => void Object.assign(edit, { skin: worn.value.skin, slim: worn.value.slim, inferModelType: false }),
    async save() {
      const { skin: url, slim, cape } = edit
      await uploadSkin({
        userId: userId.value,
        gameProfileId: profile.value.id,
        skin: isSkinChanged.value ? { url, slim } : undefined,
        cape: isCapeChanged.value ? cape : undefined,
      })
      // Some servers have each skin of a player at the same address.
      reset()
    },
  }
}
