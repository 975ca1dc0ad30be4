import { toValue, type MaybeRefOrGetter } from 'vue'
import type { ModrinthSearchResult } from '#shared/market/modrinth'
import { modrinthClient } from './clients.ts'

interface ModrinthFilter {
  gameVersion?: string
  license?: string
  categories?: string[]
  loaders?: string[]
  projectType?: string
  environment?: 'client' | 'server'
}

type Changing<Values> = { [Name in keyof Values]: MaybeRefOrGetter<Values[Name]> }

/** Returns a function that requests one page of results. It reads the search parameters again each time. */
export function createModrinthSearch({
  keyword,
  sort,
  pageSize,
  ...filter
}: Changing<ModrinthFilter> & { keyword: MaybeRefOrGetter<string>; sort?: MaybeRefOrGetter<string | undefined>; pageSize: number }) {
  return (offset: number, signal?: AbortSignal): Promise<ModrinthSearchResult> => {
    const current = Object.fromEntries(Object.entries(filter).map(([name, value]) => [name, toValue(value as never)]))
    const options = { query: toValue(keyword), index: toValue(sort) || undefined, offset, limit: pageSize, facets: getModrinthFacets(current) }
    return modrinthClient.searchProjects(options, signal)
  }
}

/** Modrinth's search filter as JSON: a result has to match one entry of each inner list. Undefined when nothing is filtered. */
export function getModrinthFacets({ gameVersion, license, categories = [], loaders = [], projectType, environment }: ModrinthFilter): string | undefined {
  const [client, server] = environment === 'server' ? ['unsupported', 'required'] : ['required', 'unsupported']
  const groups = [
    gameVersion && gameVersion !== 'null' ? [`versions:${gameVersion}`] : [],
    license ? [`license:${license}`] : [],
    loaders.map((name) => `categories:${name}`),
    categories.map((name) => `categories:${name}`),
    projectType ? [`project_type:${projectType}`] : [],
    environment ? ['client_side:optional', `client_side:${client}`] : [],
    environment ? ['server_side:optional', `server_side:${server}`] : [],
  ].filter(({ length }) => length > 0)
  return groups.length ? JSON.stringify(groups) : undefined
}
