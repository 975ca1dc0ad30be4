import { computed, ref, shallowRef, watch, type InjectionKey, type Ref } from 'vue'
import { CancelledException } from '#shared/exceptions/Exception'
import { ModerinthApiError } from '#shared/market/ModrinthV2Client'
import type { ModrinthCollection, ModrinthProject, ModrinthUser } from '#shared/market/modrinth'
import { UserServiceKey } from '#shared/services/keys'
import { createPromiseSignal, type PromiseSignal } from '#shared/util/promiseSignal'
import { useDialog } from '../../shell/dialogs/useDialog.ts'
import { useService } from '../../shell/services/useService.ts'
import { modrinthClient } from '../clients.ts'

export type ModrinthAuthenticatedApi = ReturnType<typeof useModrinthAuthenticatedApi>
export const kModrinthAuthenticatedApi: InjectionKey<ModrinthAuthenticatedApi> = Symbol('modrinth-authenticated-api')

/**
 * The user's account at Modrinth, with the projects that they follow and their collections. Actions that need the account ask the
 * user to sign in first.
 * @param canSignIn whether this build can sign in at all
 */
export function useModrinthAuthenticatedApi(canSignIn: Ref<boolean>) {
  const { hasModrinthToken, loginModrinth } = useService(UserServiceKey)
  const userData = shallowRef<ModrinthUser>()
  const userError = shallowRef<unknown>()
  const isValidatingUser = ref(false)

  /** Number of the latest attempt to sign in. Errors of earlier ones, whose dialog the user has closed, are ignored. */
  let lastAttempt = 0
  async function loadUser() {
    const attempt = ++lastAttempt
    isValidatingUser.value = true
    userError.value = undefined
    try {
      await loginModrinth()
      userData.value = await modrinthClient.getAuthenticatedUser().catch(async (error) => {
        if (!isWithdrawn(error)) throw error
        await loginModrinth(true)
        return modrinthClient.getAuthenticatedUser()
      })
    } catch (error) {
      if (attempt === lastAttempt) userError.value = error
      throw error
    } finally {
      if (attempt === lastAttempt) isValidatingUser.value = false
    }
  }

  /** Whether there is a token from an earlier sign-in whose user could not be loaded yet. */
  let isRemembered = false
  async function restoreUser() {
    isRemembered = await hasModrinthToken()
    if (!isRemembered) return
    try {
      // Do not call `loginModrinth` here: it may open the browser, which the user has not asked for.
      userData.value = await modrinthClient.getAuthenticatedUser()
      isRemembered = false
    } catch (error) {
      isRemembered = !isWithdrawn(error)
      throw error
    }
  }
  watch(canSignIn, (can) => can && restoreUser().catch((error) => (userError.value = error)), { immediate: true })

  const { isShown, show, hide } = useDialog('modrinth-login')
  let answer: PromiseSignal<void> | undefined
  /** Ends the wait for the sign-in in the browser: rejected when the user closes the sign-in dialog. Never resolves. */
  let giveUp: PromiseSignal<void> | undefined
  let signingIn: Promise<void> | undefined
  watch(isShown, (shown) => !shown && rejectSignal())

  const acceptSignal = () => answer?.resolve()
  function rejectSignal() {
    for (const signal of [answer, giveUp]) signal?.reject(new CancelledException({ type: 'cancelled' }, 'Login cancelled'))
    hide()
  }
  async function askToSignIn() {
    if (isRemembered) await restoreUser().catch((error) => (userError.value = error))
    if (userData.value) return
    // Modrinth could not check the token, so a new sign-in would fail, too.
    if (isRemembered) throw userError.value
    answer = createPromiseSignal()
    show()
    await answer.promise
    giveUp = createPromiseSignal()
    try {
      await Promise.race([loadUser(), giveUp.promise])
    } finally {
      // The user may still finish the sign-in in the browser. Errors of this attempt are no longer shown.
      lastAttempt++
      isValidatingUser.value = false
      hide()
    }
  }
  /** Asks the user to sign in, unless they have done so. Simultaneous actions share one dialog. */
  async function signIn(): Promise<ModrinthUser> {
    if (!userData.value) await (signingIn ??= askToSignIn().finally(() => (signingIn = undefined)))
    return userData.value!
  }

  /** Runs an action that needs the account. If Modrinth rejects the token, asks the user to sign in again and repeats the action. */
  async function actAsUser<Answer>(act: (user: ModrinthUser) => Promise<Answer>): Promise<Answer> {
    const user = await signIn()
    try {
      return await act(user)
    } catch (error) {
      if (!isWithdrawn(error)) throw error
      // Forget the user whose token was rejected, unless another action has signed them in again already.
      if (userData.value === user) userData.value = undefined
      return act(await signIn())
    }
  }

  const follows = useUserList<ModrinthProject>((id) => modrinthClient.getUserFollowedProjects(id))
  const collections = useUserList<ModrinthCollection>((id) => modrinthClient.getCollections(id))
  const followedIds = computed(() => new Set(follows.items.value?.map(({ id }) => id)))

  function useUserList<Item>(fetchOf: (userId: string) => Promise<Item[]>) {
    const items = shallowRef<Item[]>()
    const isValidating = ref(false)
    async function load() {
      isValidating.value = true
      try {
        items.value = await actAsUser(({ id }) => fetchOf(id))
      } finally {
        isValidating.value = false
      }
    }
    return { items, isValidating, load }
  }

  /**
   * Changes the projects of a collection.
   * @param change returns the new project ids for the current ones
   */
  async function editCollection(id: string, change: (projects: string[]) => string[]) {
    // Modrinth replaces the whole list of projects, and the user may have changed it on the website. So load it first.
    await collections.load()
    const collection = collections.items.value?.find((each) => each.id === id)
    if (!collection) throw new TypeError('Collection not found')
    await modrinthClient.updateCollection(id, change(collection.projects))
    await collections.load()
  }

  return {
    userData,
    userError,
    follows: follows.items,
    collections: collections.items,
    isValidatingUser,
    isValidatingFollows: follows.isValidating,
    isValidatingCollections: collections.isValidating,
    acceptSignal,
    rejectSignal,

    /** Signs the user in, and begins to load the projects that they follow and their collections. */
    async interact() {
      userError.value = undefined
      await signIn()
      for (const { items, isValidating, load } of [follows, collections]) {
        if (!items.value && !isValidating.value) load().catch((error) => (userError.value = error))
      }
    },
    isFollowed: (projectId: string) => followedIds.value.has(projectId),
    async followProject(projectId: string) {
      // Modrinth refuses to follow a project twice. Right after a sign-in, the followed projects are not loaded yet.
      if (!follows.items.value) await follows.load()
      if (followedIds.value.has(projectId)) return
      await actAsUser(() => modrinthClient.followProject(projectId))
      await follows.load()
    },
    async unfollowProject(projectId: string) {
      await actAsUser(() => modrinthClient.unfollowProject(projectId))
      await follows.load()
    },
    async addToCollection(collectionId: string, projectId: string) {
      await signIn()
      if (projectId) await editCollection(collectionId, (projects) => [...new Set([...projects, projectId])])
    },
    async removeFromCollection(collectionId: string, projectId: string) {
      await signIn()
      if (projectId) await editCollection(collectionId, (projects) => projects.filter((id) => id !== projectId))
    },
    async createCollection(name: string, description: string, projects: string[]) {
      await actAsUser(() => modrinthClient.createCollection(name, description, projects))
      await collections.load()
    },
  }
}

/** Whether Modrinth rejects the token: it has expired, or the user has revoked it. */
const isWithdrawn = (error: unknown) => error instanceof ModerinthApiError && error.status === 401
