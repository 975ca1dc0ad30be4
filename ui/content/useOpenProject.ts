import { useRoute, useRouter } from 'vue-router'

/** Shows another project in the page, or in that of its kind. The user can go back to this one. */
export function useOpenProject() {
  const route = useRoute()
  const router = useRouter()
  /**
   * @param id that of an entry in the list, or such as "modrinth:AANobbMI"
   * @param page the address of another page
   */
  return (id: string | number, page?: string) => router.push(page ? { path: page, query: { id } } : { query: { ...route.query, id } })
}
