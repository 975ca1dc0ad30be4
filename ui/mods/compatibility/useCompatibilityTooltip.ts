import { useI18n } from 'vue-i18n'
import type { DependencyCheck } from '../../instance/mods/compatibility/checkDependencies.ts'

/** Says what a mod needs, and what there is. */
export function useCompatibilityTooltip() {
  const { t } = useI18n()
  return {
    getTooltip({ compatible, isUnwanted, requirements, version }: DependencyCheck): string {
      const judgement = t(compatible === 'maybe' ? 'mod.maybeCompatible' : compatible ? 'mod.compatible' : 'mod.incompatible')
      const accepted = t('mod.acceptVersion', { version: [requirements].flat().join(' || ') })
      const current = t('mod.currentVersion', { current: version || '–' })
      return isUnwanted ? `${judgement} ${current}.` : `${judgement} ${accepted}, ${current}.`
    },
  }
}
