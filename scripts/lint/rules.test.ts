/*
 * Proves that the project's lint rules are in force where they should be. Each row of the table is
 * linted as if it were the content of the named file, with the configuration that ESLint finds for
 * that path. A row therefore fails when its rule breaks, and also when the configuration no longer
 * applies the rule to that folder.
 */
import { ESLint } from 'eslint'
import { join, resolve } from 'node:path'
import { expect, test } from 'vitest'

/**
 * Imports without taking a name, which is enough for rules that judge only the path.
 */
const importing = (source: string) => `import '${source}'`

/** For each rule and each folder to which it applies, a line of code that the rule has to report. */
const REFUSED: [rule: string, file: string, line: string][] = [
  ['project/circles', 'runtime/files/copyFile.ts', importing('./copyPassively.ts')],
  ['project/used-exports', 'shared/util/fileNames.ts', 'export const nobodyTakesThis = 1'],
  ['errors/explained-errors', 'runtime/files/copyFile.ts', `throw new AnyError('NobodyExplainsThisError')`],
  ['texts/known-message-keys', 'ui/home/HomeTabs.vue', `<template>{{ t('nobody.wroteThis') }}</template>`],
  ['files/traps', 'tests/world/World.ts', `import { readdir } from 'node:fs/promises'; readdir('.', { recursive: true })`],
  ['files/traps', 'host/system/runProgram.ts', `import { rename } from 'node:fs/promises'; rename('a', 'b')`],
  ['files/traps', 'workers/resourceWorker.ts', `import fs from 'node:fs'; fs.rmSync('a')`],
  ['order/wings', 'runtime/files/copyFile.ts', importing('../core/tasks/BaseTask.ts')],
  ['order/wings', 'ui/kit/uiKit.ts', `const page = () => import('../home/Home.vue')`],
  ['no-restricted-syntax', 'runtime/accounts/UserService.ts', 'export class UserService { private refresh() {} }'],
  ['no-restricted-properties', 'ui/main.ts', 'AbortSignal.any([])'],
  ['@typescript-eslint/no-restricted-imports', 'runtime/files/copyFile.ts', `import { execFile } from 'node:child_process'`],
  ['@typescript-eslint/no-restricted-imports', 'host/DesktopHost.ts', `import { execSync } from 'node:child_process'`],
  ['no-restricted-imports', 'shared/util/fileNames.ts', importing('#runtime/files/copyFile')],
  ['no-restricted-imports', 'shared/util/fileNames.ts', importing('../../host/DesktopHost.ts')],
  ['no-restricted-imports', 'classfile/ClassReader.ts', importing('#workers/resourceWorker')],
  ['no-restricted-imports', 'host/DesktopHost.ts', importing('#runtime/files/copyFile')],
  ['no-restricted-imports', 'bridge/main.ts', importing('#runtime/files/copyFile')],
  ['no-restricted-imports', 'ui/home/Home.vue', `<script setup>${importing('#runtime/files/copyFile')}</script>`],
  ['no-restricted-imports', 'runtime/files/copyFile.ts', importing('#tests/world/World')],
  ['no-restricted-imports', 'workers/resourceWorker.ts', importing('#tests/world/World')],
]

const root = resolve(import.meta.dirname, '../..')
/**
 * One instance serves all rows. Its folder is the project's root, so the configuration is found
 * wherever the tests are started.
 */
const linter = new ESLint({ cwd: root })

test.each(REFUSED)('%s refuses a line of %s: %s', async (rule, file, line) => {
  // The line replaces the file's content only for ESLint. Rules that follow imports still read
  // other files from disk, so the row for circles needs `copyPassively.ts` to lead back to
  // `copyFile.ts`.
  const [result] = await linter.lintText(line, { filePath: join(root, file) })
  // Other rules may report the same line, such as for an unused import, so the wanted one only has
  // to be among them.
  expect(result!.messages.map(({ ruleId }) => ruleId)).toContain(rule)
})
