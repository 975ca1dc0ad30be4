import { join } from 'node:path'
import { defineConfig } from 'vitest/config'
import onLinux from '../../vitest.config.ts'
import { SECOND_DRIVES } from './places.mjs'

const root = join(import.meta.dirname, '../..')
const [unit, journeys] = (onLinux.test!.projects as { test: object }[]).map(({ test }) => ({ ...test, root }))

/** Journeys that also run under Wine, as they cover the most common ways of using the launcher. */
const MAIN_ROAD = ['firstStart', 'firstGame', 'play', 'install', 'forge', 'modpacks', 'mods', 'packs', 'worlds', 'oddNames']

export default defineConfig({
  test: {
    root,
    projects: [
      { test: { ...unit, include: ['{runtime,shared,host}/**/*.test.ts'] } },
      {
        test: {
          ...journeys,
          include: [...MAIN_ROAD.map((name) => `tests/journeys/${name}.test.ts`), 'tests/wine/*.test.ts'],
          maxWorkers: SECOND_DRIVES.length,
        },
      },
    ],
  },
})
