/*
 * Checks which action, text and colour the launch button gets in each situation, and which
 * messages an install instruction leads to. The table rows override a few fields of a healthy,
 * idle instance. Rows built on `trouble` add every other problem too, which proves the order of
 * the checks in `getLaunchButton`. The second test calls `getInstallIssues` directly with partial
 * instructions.
 */
import { expect, test } from 'vitest'
import { TaskState } from '#shared/tasks/TaskState'
import type { InstallInstruction } from '../instance/install/InstallInstruction.ts'
import { getInstallIssues, type Issue } from './getInstallIssues.ts'
import { getLaunchButton, type LaunchSituation } from './getLaunchButton.ts'

const issue: Issue = { title: { key: 'title' }, description: { key: 'description' } }
const ready: LaunchSituation = {
  installTask: TaskState.Idle,
  isLaunching: false,
  clients: 0,
  isPlayedByOthers: true,
  isVersionUnknown: false,
  isInstalling: false,
  isUncertain: false,
  findings: { installIssues: [], hasJavaIssue: false },
}
/** All problems of an instance at once, so that each row shows what takes precedence over them. */
const lacking = { installIssues: [issue, issue], hasJavaIssue: true }
/**
 * The two kinds of issues differ in number: one for the files, two for the installation. So a
 * count of 1 in the row "files wait" shows that the files come first.
 */
const trouble = { findings: { ...lacking, filesIssue: issue }, isUncertain: true, isInstalling: true }

// The last element of a row names only what differs from the defaults: blue, no issues, not
// loading and no guess.
test.each<[string, Partial<LaunchSituation>, string, string, { color?: string; issues?: number; loading?: boolean; isGuess?: boolean }?]>([
  ['an install runs', { ...trouble, installTask: TaskState.Running, isLaunching: true, clients: 1 }, 'pause', 'task.pause'],
  ['an install is paused', { ...trouble, installTask: TaskState.Paused, isLaunching: true }, 'resume', 'install'],
  ['the game is about to start', { ...trouble, isLaunching: true, clients: 1 }, 'cancel', 'launch.cancel'],
  ['the player plays', { ...trouble, clients: 2, isPlayedByOthers: false }, 'stop', 'launch.kill'],
  ['others play', { clients: 1, findings: lacking }, 'launch', 'launch.launch', { color: 'primary-darken-1' }],
  ['the version is unknown', { ...trouble, isVersionUnknown: true }, 'chooseVersion', 'launch.chooseVersion', { issues: 1 }],
  ['files wait', { findings: { ...lacking, filesIssue: issue } }, 'installFiles', 'install', { issues: 1 }],
  ['files are missing', { findings: lacking }, 'install', 'install', { issues: 2 }],
  ['it is looked whether they still are', { findings: lacking, isUncertain: true }, 'install', 'install', { issues: 2, loading: true }],
  ['it is between two steps of an install', { isInstalling: true }, 'pause', 'task.pause', { loading: true }],
  ['nothing is known yet', { findings: undefined, isUncertain: true }, 'launch', 'launch.launch', { color: 'primary', loading: true, isGuess: true }],
  ['Java does not fit', { findings: { installIssues: [], hasJavaIssue: true } }, 'launch', 'launch.launch', { color: 'primary-darken-1' }],
  ['all is well', {}, 'launch', 'launch.launch', { color: 'primary' }],
])('when %s', (_, situation, action, text, { color = 'blue', issues = 0, loading = false, isGuess = false } = {}) => {
  // The spread is shallow, so the `findings` of a row replace the whole object. An explicit
  // `undefined` does so too, which is how "nothing is known yet" gets its guess.
  const look = getLaunchButton({ ...ready, ...situation })
  expect(look).toMatchObject({ action, text, color, loading })
  // Most looks leave `isGuess` out, so a missing value has to count as false.
  expect(!!look.isGuess).toBe(isGuess)
  expect(look.issues).toHaveLength(issues)
})

test('names what is missing or broken', () => {
  const wanted = { instance: '/one', runtime: { minecraft: '1.20.1', fabricLoader: '0.15' }, version: '' }
  // Reduces each issue to the middle of its title key and the values of its placeholders, in the
  // order in which they were added: "diagnosis.missingLibraries.name" with a count of 2 and
  // "a.jar" becomes ['missingLibraries', 2, 'a.jar'].
  const describe = (findings: object) =>
    getInstallIssues({ ...wanted, resolvedVersion: 'v', ...findings } as InstallInstruction).map(({ title }) => [
      title.key.split('.')[1],
      ...Object.values(title.args ?? {}),
    ])
  const library = (type: string) => ({ type, library: { path: 'a.jar' } })
  const asset = (type: string) => ({ type, asset: { name: 'a.ogg' } })

  expect(describe({})).toEqual([])
  // The explicit `undefined` overrides the default 'v' in `describe`.
  expect(describe({ resolvedVersion: undefined })).toEqual([['missingVersion', '1.20.1-fabric0.15']])
  // The first library is only missing, but the second is corrupted, which decides the message for
  // both. Forge and OptiFine together give a single "badInstall", at the end.
  expect(
    describe({
      java: { majorVersion: 17 },
      jar: { type: 'missing', version: '1.20.1' },
      libriares: [library('missing'), library('corrupted')],
      assets: [asset('missing')],
      forge: {},
      optifine: {},
    }),
  ).toEqual([['missingJava'], ['missingVersionJar', '1.20.1'], ['corruptedLibraries', 2, 'a.jar'], ['missingAssets', 1, 'a.ogg'], ['badInstall', 'v']])
  expect(describe({ profile: {}, assetIndex: { type: 'corrupted', version: 'v' } })).toEqual([
    ['badInstall', 'v'],
    ['corruptedAssetsIndex', 'v'],
  ])
})
