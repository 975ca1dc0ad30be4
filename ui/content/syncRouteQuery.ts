import { toValue, watch, type MaybeRefOrGetter, type Ref } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { getNextQuery, getQueryText, replaceQuery } from '../shell/page/useQueryString.ts'

export interface QueryConverter<Value> {
  fromQuery(text: string): Value
  toQuery(value: Value): string
}

export const QueryConverters = {
  string: { fromQuery: (text: string) => text, toQuery: (value: string) => value },
  number: {
    fromQuery: (text: string) => (text ? Number(text) : undefined),
    toQuery: (value: number | undefined) => (value ? String(value) : ''),
  },
  boolean: { fromQuery: (text: string) => text === 'true', toQuery: String as (value: boolean) => string },
  stringList: {
    fromQuery: (text: string) => (text ? text.split(',') : []),
    toQuery: (value: string[]) => value.join(','),
  },
  optionalString: { fromQuery: (text: string) => text || undefined, toQuery: (value: string | undefined) => value ?? '' },
}

/** Synchronizes a value with the query of the URL while the page is open. If the URL lacks the value, `defaultValue` and its changes apply. */
export function syncRouteQuery<Value>(key: string, value: Ref<Value>, defaultValue: MaybeRefOrGetter<Value>, { fromQuery, toQuery }: QueryConverter<Value>) {
  const route = useRoute()
  const router = useRouter()
  const readText = () => getQueryText(route.query[key])
  const readDefault = () => toQuery(toValue(defaultValue))

  watch(
    [readText, readDefault],
    ([text]) => {
      if (toQuery(value.value) !== (text ?? readDefault())) value.value = text === undefined ? toValue(defaultValue) : fromQuery(text)
    },
    { immediate: true, flush: 'sync' },
  )
  watch(
    () => toQuery(value.value),
    (text) => {
      // If the router is about to change the query, compare with the new one. Otherwise that navigation would undo this change.
      if (text !== (getQueryText(getNextQuery(router)[key]) ?? readDefault())) replaceQuery(router, { [key]: text })
    },
    { flush: 'sync' },
  )
}
