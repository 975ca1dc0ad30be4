import { join } from 'node:path'
import { defineConfig } from 'vitest/config'
import onLinux from '../../vitest.config.ts'

const root = join(import.meta.dirname, '../..')
const [unit] = onLinux.test!.projects as { test: object }[]

export default defineConfig({
  test: {
    root,
    projects: [{ test: { ...unit.test, root, include: ['{runtime,shared,host}/**/*.test.ts'] } }],
  },
})
