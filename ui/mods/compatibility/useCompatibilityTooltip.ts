/*
 * Words the result of a dependency check, as a short judgement or as a full tooltip that adds the
 * versions.
 */
import { useI18n } from 'vue-i18n'
import type { DependencyCheck } from '../../instance/mods/compatibility/checkDependencies.ts'

export function useCompatibilityTooltip() {
  const { t } = useI18n()
  // 'maybe' must be compared first, since as a non-empty string it would also pass as compatible.
  const getJudgement = ({ compatible }: DependencyCheck) =>
    t(compatible === 'maybe' ? 'mod.maybeCompatible' : compatible ? 'mod.compatible' : 'mod.incompatible')
  return {
    getJudgement,
    getTooltip(check: DependencyCheck): string {
      const { isUnwanted, requirements, version } = check
      const judgement = getJudgement(check)
      // `requirements` may be one value or a list; flattening handles both, so two ranges read 'a
      // || b'.
      const accepted = t('mod.acceptVersion', { version: [requirements].flat().join(' || ') })
      const current = t('mod.currentVersion', { current: version || '–' })
      return isUnwanted ? `${judgement} ${current}.` : `${judgement} ${accepted}, ${current}.`
    },
  }
}
