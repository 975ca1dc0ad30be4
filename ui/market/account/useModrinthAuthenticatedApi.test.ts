/*
 * Tests the Modrinth account against a mocked dialog, a mocked user service and spies on the
 * shared client. `projects` and `follows` play the server: changes write to them and later loads
 * read them back, so an assertion on the account shows that it has reloaded. Both keep their
 * contents from one test to the next, while the dialog's ref is new for each. Tests drive the
 * sign-in by calling `acceptSignal` or `rejectSignal`, or by closing the dialog through its ref.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { nextTick, ref } from 'vue'
import { ModerinthApiError } from '#shared/market/ModrinthV2Client'
import { modrinthClient } from '../clients.ts'
import { useModrinthAuthenticatedApi } from './useModrinthAuthenticatedApi.ts'

/**
 * Vitest lifts `vi.mock` above the imports, so what its factories use has to be hoisted as well.
 * `ref` is not imported yet at that point, which is why `beforeEach` fills in the value.
 */
const isShown = vi.hoisted(() => ({ value: undefined as unknown as { value: boolean } }))
/**
 * Without a token by default, so an account starts signed out unless a test overrides this before
 * creating it.
 */
const service = vi.hoisted(() => ({ hasModrinthToken: vi.fn(async () => false), loginModrinth: vi.fn(async (_invalidate?: boolean) => {}) }))
vi.mock('../../shell/services/useService.ts', () => ({ useService: () => service }))
vi.mock('../../shell/dialogs/useDialog.ts', () => ({
  // Takes the ref that exists when the account is created. Setting it to false has the account's
  // watcher reject the sign-in, as if the user had closed the dialog.
  useDialog: () => ({ isShown: isShown.value, show: () => (isShown.value.value = true), hide: () => (isShown.value.value = false) }),
}))

const projects: Record<string, string[]> = { lights: ['lamp'] }
const follows = new Set<string>()

beforeEach(() => {
  // Clears the recorded calls only; the implementations given to the service mocks stay.
  vi.clearAllMocks()
  // A new ref keeps the watchers of accounts from earlier tests from reacting to this test's
  // dialog.
  isShown.value = ref(false)
  vi.spyOn(modrinthClient, 'getAuthenticatedUser').mockResolvedValue({ id: 'steve', username: 'steve' })
  vi.spyOn(modrinthClient, 'getCollections').mockImplementation(async () => Object.entries(projects).map(([id, ids]) => ({ id, projects: ids })) as never)
  vi.spyOn(modrinthClient, 'getUserFollowedProjects').mockImplementation(async () => [...follows].map((id) => ({ id })) as never)
  vi.spyOn(modrinthClient, 'updateCollection').mockImplementation(async (id, ids) => void (projects[id] = ids))
  vi.spyOn(modrinthClient, 'followProject').mockImplementation(async (id) => void follows.add(id))
})

test('all that is asked for at once waits for one question, and then shows what it has changed', async () => {
  const account = useModrinthAuthenticatedApi(ref(true))
  // Both calls run synchronously up to the sign-in, so the dialog is open before anything is
  // awaited, and the second call joins the sign-in that the first has begun.
  const both = Promise.all([account.followProject('lamp'), account.addToCollection('lights', 'torch')])
  expect(isShown.value.value).toBe(true)
  expect(modrinthClient.followProject).not.toHaveBeenCalled()
  account.acceptSignal()
  await both
  expect(service.loginModrinth).toHaveBeenCalledTimes(1)
  expect([account.isFollowed('lamp'), account.collections.value]).toEqual([true, [{ id: 'lights', projects: ['lamp', 'torch'] }]])
  // No collection has this id after loading, so the edit fails before it sends an update.
  await expect(account.addToCollection('stairs', 'lamp')).rejects.toThrow('Collection not found')
})

test('what the user follows already is not followed anew', async () => {
  follows.add('lantern')
  service.hasModrinthToken.mockResolvedValueOnce(true)
  const account = useModrinthAuthenticatedApi(ref(true))
  // Restoring the user takes several async steps. An action that came before its end would open
  // the dialog.
  await vi.waitFor(() => expect(account.userData.value).toBeTruthy())
  await account.followProject('lantern')
  expect(account.isFollowed('lantern')).toBe(true)
  expect(modrinthClient.followProject).not.toHaveBeenCalled()
})

test('a question that is closed without an answer counts as refused, and is asked again the next time', async () => {
  const account = useModrinthAuthenticatedApi(ref(true))
  // The expectation is attached before the dialog closes, so that the rejection has a handler when
  // it comes.
  const refused = expect(account.interact()).rejects.toThrow('Login cancelled')
  // Vue runs watchers in batches. Without this tick the ref would go from false to true and back
  // within one batch, and the watcher would see no change.
  await nextTick()
  isShown.value.value = false
  await refused
  const second = account.interact()
  expect(isShown.value.value).toBe(true)
  account.acceptSignal()
  await second
  expect(account.userData.value).toMatchObject({ id: 'steve' })
})

test('who has closed the page of the browser can give up, and open another', async () => {
  const account = useModrinthAuthenticatedApi(ref(true))
  // Stands for a sign-in in the browser that never ends.
  service.loginModrinth.mockImplementationOnce(() => new Promise(() => {}))
  const forgotten = expect(account.followProject('lamp')).rejects.toThrow('Login cancelled')
  account.acceptSignal()
  // The signal for giving up is created just before this flag turns true. An earlier rejection
  // would have no effect, as the question is already answered.
  await vi.waitFor(() => expect(account.isValidatingUser.value).toBe(true))
  expect(isShown.value.value).toBe(true)
  account.rejectSignal()
  await forgotten
  // The login never settles, so it is the cleanup in `askToSignIn` that resets the flag, not the
  // one in `loadUser`.
  expect(account.isValidatingUser.value).toBe(false)
  const second = account.followProject('lamp')
  account.acceptSignal()
  await second
  expect([account.isFollowed('lamp'), isShown.value.value]).toEqual([true, false])
})

test('whoever is signed in stays so without a question; a token that was withdrawn is replaced', async () => {
  service.hasModrinthToken.mockResolvedValueOnce(true)
  const account = useModrinthAuthenticatedApi(ref(true))
  await vi.waitFor(() => expect(account.userData.value).toBeTruthy())
  expect(service.loginModrinth).not.toHaveBeenCalled()

  // The token was reported only once, so the second account starts signed out and this 401 meets
  // the load that follows its login.
  vi.spyOn(modrinthClient, 'getAuthenticatedUser').mockRejectedValueOnce(new ModerinthApiError('', 401, ''))
  const other = useModrinthAuthenticatedApi(ref(true))
  const interaction = other.interact()
  other.acceptSignal()
  await interaction
  // The first login yields a token that is rejected with 401; the second one, with true, replaces
  // it before the user is loaded again.
  expect(service.loginModrinth.mock.calls).toEqual([[], [true]])
  vi.spyOn(modrinthClient, 'followProject').mockRejectedValueOnce(new ModerinthApiError('', 401, ''))
  const following = other.followProject('torch')
  // Here the dialog opens only after requests: the 401 makes the account forget the user and ask
  // again. Once accepted, the follow is repeated and succeeds.
  await vi.waitFor(() => expect(isShown.value.value).toBe(true))
  other.acceptSignal()
  await following
  expect(other.isFollowed('torch')).toBe(true)
})

test('whoever is signed in is not asked to do so because Modrinth was away at the start', async () => {
  service.hasModrinthToken.mockResolvedValue(true)
  const away = new ModerinthApiError('', 503, '')
  // The first failure meets the restore at the start, the second the retry within `interact`. The
  // third request succeeds, without a dialog.
  vi.spyOn(modrinthClient, 'getAuthenticatedUser').mockRejectedValueOnce(away).mockRejectedValueOnce(away)
  const account = useModrinthAuthenticatedApi(ref(true))
  await vi.waitFor(() => expect(account.userError.value).toBe(away))
  await expect(account.interact()).rejects.toBe(away)
  expect(account.userError.value).toBe(away)
  await account.interact()
  expect([account.userData.value?.id, account.userError.value, isShown.value.value]).toEqual(['steve', undefined, false])
})
