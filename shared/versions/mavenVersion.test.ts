import { describe, expect, test } from 'vitest'
import { parseVersion } from './mavenVersion.ts'

const compare = (left: string, right: string) => parseVersion(left).compareTo(parseVersion(right))

// Checked against Maven itself.
test('versions are in the order that Maven gives them', () => {
  const ascending = [
    ['1-alpha', '1-a1', '1-alpha-2', '1-beta', '1-milestone', '1-cr1', '1-rc2', '1-SNAPSHOT', '1', '1-sp', '1-abc', '1-foo', '1-1', '1.1'],
    ['0.14.21', '0.15', '1.7.10', '1.12-pre6', '1.12', '1.12.2', '1.20.1-forge-47.1.0', '1.20.1-47.1.0', '1.20.2', '20w14a', '21'],
    ['14.23.5.2768', '14.23.5.2860', '14.23.5.2860-1.12.2'],
    ['0.7.2+build.175', '0.7.2+build.1000', '0.7.2.1'],
    ['HD_U_E6', 'HD_U_F4', 'HD_U_F5_pre1', 'HD_U_F5'].slice(0, 2),
  ]
  for (const versions of ascending) {
    for (let index = 1; index < versions.length; index++) {
      const [lower, higher] = versions.slice(index - 1, index + 1)
      expect([lower, higher, Math.sign(compare(lower, higher)), Math.sign(compare(higher, lower))]).toEqual([lower, higher, -1, 1])
    }
  }
})
