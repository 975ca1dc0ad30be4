import { useRoute, useRouter } from 'vue-router'

/** Opens another project on this page, or on that of its kind. */
export function useOpenProject() {
  const route = useRoute()
  const router = useRouter()
  /**
   * @param id id of an entry in the list, or a reference such as "modrinth:AANobbMI"
   * @param page path of another page
   */
  return (id: string | number, page?: string) => router.push(page ? { path: page, query: { id } } : { query: { ...route.query, id } })
}
