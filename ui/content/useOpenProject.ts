import { useRoute, useRouter } from 'vue-router'

/** Returns a function that shows another project, on this page or on the one for its kind. */
export function useOpenProject() {
  const route = useRoute()
  const router = useRouter()
  /**
   * @param id id of an entry in the list, or a reference such as "modrinth:AANobbMI"
   * @param page path of the page for the project's kind, if it is another one
   */
  return (id: string | number, page?: string) => router.push(page ? { path: page, query: { id } } : { query: { ...route.query, id } })
}
