import { defineConfig } from 'vitest/config'
import { isBusy, LONGEST_STEP, LONGEST_WAIT } from './tests/support/longestWait.ts'

export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: 'unit',
          include: ['**/*.test.ts'],
          exclude: ['node_modules/**', 'dist/**', 'tests/journeys/**', 'tests/wine/**'],
          isolate: false,
          // What a file has left to the garbage collector may write to the console while a later file ends. Caught, that fails the run.
          disableConsoleIntercept: true,
          setupFiles: 'tests/support/unitSetup.ts',
          testTimeout: 60_000,
          // Some drive a browser while the journeys keep the machine busy. Who needs it is named at the end, as with those.
          retry: isBusy ? 1 : 0,
          // Some compile Java for all tests of their file.
          hookTimeout: 60_000,
          expect: { poll: { timeout: LONGEST_WAIT } },
        },
      },
      {
        test: {
          name: 'journeys',
          include: ['tests/journeys/**/*.test.ts'],
          // A whole desktop takes part. Whatever needs a second try is named at the end of `npm test`, and wants to be mended.
          retry: isBusy ? 1 : 0,
          // Each step has a limit of its own. All of them together may take long on a busy machine.
          testTimeout: 600_000,
          hookTimeout: 120_000,
          expect: { poll: { timeout: 2 * LONGEST_STEP } },
          // Each journey starts the whole program with a browser, which keeps more than one core busy.
          maxWorkers: '60%',
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
})
