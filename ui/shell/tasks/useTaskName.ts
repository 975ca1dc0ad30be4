import { useI18n } from 'vue-i18n'

/** Returns the translated name of a task. If the key is that of a group of texts, the group's text "name" is used. */
export function useTaskName() {
  const { t, te } = useI18n()
  return (path: string, param: Record<string, unknown>) => {
    const key = [path, `${path}.name`].find((key) => te(key))
    return key ? t(key, param) : path
  }
}
