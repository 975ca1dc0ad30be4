import { useI18n } from 'vue-i18n'

/** Names a task by its message. A path that is a group of messages has its own under "name". */
export function useTaskName() {
  const { t, te } = useI18n()
  return (path: string, param: Record<string, unknown>) => {
    const key = [path, `${path}.name`].find((key) => te(key))
    return key ? t(key, param) : path
  }
}
