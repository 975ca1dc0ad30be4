import { useRoute, useRouter } from 'vue-router'

/** Shows another project in the page, from which the user can go back to this one. */
export function useOpenProject() {
  const route = useRoute()
  const router = useRouter()
  /** @param id that of an entry in the list, or such as "modrinth:AANobbMI" */
  return (id: string | number) => router.push({ query: { ...route.query, id } })
}
