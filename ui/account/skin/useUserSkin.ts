import { computed, reactive, watch, type Ref } from 'vue'
import type { GameProfileAndTexture } from '#shared/accounts/UserProfile'
import { UserServiceKey } from '#shared/services/keys'
import { useService } from '../../shell/services/useService.ts'
import STEVE_SKIN from '../../assets/steve_skin.png'

/** URL of the cape that the player wears. */
const findCape = ({ capes, textures }: GameProfileAndTexture): string => (capes ? capes.find(({ state }) => state === 'ACTIVE')?.url : textures.CAPE?.url) ?? ''

/** Changes of the skin and cape are only a preview until they are saved. */
export function useUserSkin(userId: Ref<string>, profile: Ref<GameProfileAndTexture>) {
  const { uploadSkin } = useService(UserServiceKey)
  const edit = reactive({
    skin: '',
    cape: '',
    slim: false,
    /** Whether the width of the arms has to be read from the chosen skin. */
    inferModelType: false,
  })

  const worn = computed(() => {
    const { SKIN } = profile.value.textures
    return { skin: SKIN.url || STEVE_SKIN, slim: SKIN.metadata?.model === 'slim', cape: findCape(profile.value) }
  })
  /** Returns to the player's own skin. A chosen cape stays. */
  const takeOff = () => void Object.assign(edit, { skin: worn.value.skin, slim: worn.value.slim, inferModelType: false })
  const resetCape = () => void (edit.cape = worn.value.cape)
  function reset() {
    takeOff()
    resetCape()
  }
  // Watches the values, as each refresh of the account replaces the profile, which must not end a preview. The cape is saved before
  // the skin, which must stay chosen if the server then refuses it.
  watch([() => worn.value.skin, () => worn.value.slim], takeOff, { immediate: true })
  watch(() => worn.value.cape, resetCape, { immediate: true })

  /** Whether there is a skin. The default one is only a picture, and must not be uploaded. */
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
    tryOn: (skin: string) => void Object.assign(edit, { skin, inferModelType: true }),
    takeOff,
    async save() {
      const { skin: url, slim, cape } = edit
      await uploadSkin({
        userId: userId.value,
        gameProfileId: profile.value.id,
        skin: isSkinChanged.value ? { url, slim } : undefined,
        cape: isCapeChanged.value ? cape : undefined,
      })
      // Some servers use one URL for all skins of a player, so the watcher above notices no change after an upload.
      reset()
    },
  }
}
