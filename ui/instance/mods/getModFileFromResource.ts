/*
 * Builds the record of a mod from its file and the metadata found in it. The instance's loader
 * decides which metadata introduces the mod, and one reader per loader brings that into a common
 * shape. Values stay unchecked until getModFileFromResource turns them into text or replaces them
 * by fallbacks. Dependencies and provided ids, in contrast, are gathered for all loaders at once.
 * Callers who need caching and protection from invalid metadata go through createModFileReader.
 */
import type { RuntimeVersions } from '#shared/instances/Instance'
import { isOff } from '#shared/instances/switchedMods'
import type { ModsTomlEntry } from '#shared/resources/modMetadata'
import type { Resource } from '#shared/resources/Resource'
import type { ResourceMetadata } from '#shared/resources/ResourceMetadata'
import { getModDependencies } from './compatibility/getModDependencies.ts'
import { getModProvidedRuntime } from './compatibility/getModProvidedRuntime.ts'
import type { ModFile, ModLinks, ModLoaderName } from './ModFile.ts'

/** What a mod's metadata tells about the mod itself. Any field may be missing or have a wrong type. */
type Introduction = Partial<Pick<ModFile, 'modId' | 'name' | 'version' | 'description' | 'authors' | 'links' | 'license'>>

/** Returns the order in which a mod's metadata is read. It may differ for each loader, and the instance's own loader comes first. */
function getReaderOrder({ fabricLoader, quiltLoader, forge, neoForged }: RuntimeVersions): ModLoaderName[] {
  // Each order names all five loaders, so a mod made for a different loader still gets its name
  // and version.
  if (fabricLoader) return ['fabric', 'quilt', 'forge', 'neoforge', 'liteloader']
  if (quiltLoader) return ['quilt', 'fabric', 'forge', 'neoforge', 'liteloader']
  if (forge) return ['forge', 'neoforge', 'fabric', 'quilt', 'liteloader']
  if (neoForged) return ['neoforge', 'forge', 'fabric', 'quilt', 'liteloader']
  return ['forge', 'fabric', 'quilt', 'neoforge', 'liteloader']
}

/**
 * Throws if the metadata has a shape that a reader or one of the compatibility functions cannot
 * handle.
 */
export function getModFileFromResource(resource: Resource, runtime: RuntimeVersions): ModFile {
  const { path, fileName, hash, metadata } = resource
  const { forge, neoforge, fabric, quilt, curseforge, modrinth } = metadata
  const reader = getReaderOrder(runtime).find((loader) => metadata[loader])
  // A file without metadata for any loader gets an empty introduction, and the fallbacks below
  // apply.
  const introduction: Introduction = reader ? readers[reader](metadata) : {}
  // The fallbacks use "||" because toText gives an empty text for missing or unusable values. A
  // mod without an id gets its file name and four characters of its hash, such as "foo.jarabcd".
  return {
    path,
    fileName,
    hash,
    ino: resource.ino,
    size: resource.size,
    mtime: resource.mtime,
    enabled: !isOff(resource),
    modId: toText(introduction.modId) || fileName + hash.slice(0, 4),
    name: toText(introduction.name) || fileName,
    version: toText(introduction.version) || '?',
    description: toText(introduction.description),
    authors: (introduction.authors ?? []).map(toText).filter(Boolean),
    links: introduction.links ?? {},
    license: introduction.license,
    modLoaders: (['forge', 'fabric', 'liteloader', 'quilt', 'neoforge'] as const).filter((loader) => metadata[loader]),
    provideRuntime: getModProvidedRuntime(resource),
    dependencies: getModDependencies(resource),
    icon: resource.icons?.at(-1) ?? '',
    url: '',
    tags: [],
    curseforge,
    modrinth,
    forge,
    neoforge,
    fabric,
    quilt,
  }
}

/** Returns a function that reads each resource only once, until its record is replaced. Invalid metadata counts as missing. */
export function createModFileReader(runtime: RuntimeVersions): (resource: Resource) => ModFile {
  // The key is the record object itself, so changing a record in place would go unnoticed. The
  // results also depend on `runtime`, so another runtime needs a new reader.
  const known = new WeakMap<Resource, ModFile>()
  return (resource) => {
    let mod = known.get(resource)
    if (!mod) {
      try {
        mod = getModFileFromResource(resource, runtime)
      } catch (error) {
        console.warn(`Cannot make sense of what ${resource.path} says of itself.`, error)
        // Without metadata, the mod is still listed with its file name, size and state. One bad
        // file must not break the list of all mods.
        mod = getModFileFromResource({ ...resource, metadata: {} }, runtime)
      }
      // Stored under the original record, not the copy without metadata, so a failing file is read
      // and reported once.
      known.set(resource, mod)
    }
    return mod
  }
}

/**
 * A number such as 5 becomes "5". Objects, lists and null become an empty text, on which the
 * fallbacks rely.
 */
const toText = (value: unknown) => (typeof value === 'string' || typeof value === 'number' ? String(value) : '')

/**
 * A reader is called only if the metadata for its loader exists, which the "!" in each of them
 * depends on.
 */
const readers: Record<ModLoaderName, (metadata: ResourceMetadata) => Introduction> = {
  neoforge({ neoforge }) {
    const { modid, displayName, version, description, authors } = neoforge!
    return { modId: modid, name: displayName, version, description, authors: toList(authors), links: getTomlLinks(neoforge!) }
  },

  forge({ forge }) {
    const { modid, name, version, description, authors, modsToml, mcmodInfo, manifestMetadata } = forge!
    // Later entries overwrite links of earlier ones. As withoutEmpty leaves out missing links, an
    // entry without a homepage does not erase one that was already found.
    const links: ModLinks = modsToml?.length
      ? Object.assign({}, ...modsToml.map(getTomlLinks))
      : mcmodInfo?.length
        ? Object.assign({}, ...mcmodInfo.map(({ url, updateUrl }) => withoutEmpty({ home: url, update: updateUrl })))
        : withoutEmpty({ home: manifestMetadata?.url })
    return { modId: modid, name, version, description, authors: toList(authors), links }
  },

  fabric({ fabric }) {
    // One file may describe several mods, of which the first introduces it. An empty list throws
    // here, and createModFileReader then ignores the metadata.
    const { id, name, version, description, authors, contact, license } = [fabric!].flat()[0]
    // Authors are texts or records with a name. What is neither becomes undefined here and is
    // filtered out later.
    const people = toList(authors).map((author) => (typeof author === 'string' ? author : author?.name))
    return { modId: id, name: name || id, version, description, authors: people, links: getContactLinks(contact), license: getLicense(license) }
  },

  quilt({ quilt }) {
    const { id, version, metadata } = quilt!.quilt_loader ?? {}
    const { name, description, contributors, contact, license } = metadata ?? {}
    // Contributors are keyed by name, so { Q: 'Owner' } gives the author "Q".
    return {
      modId: id,
      name: name || id,
      version,
      description,
      authors: Object.keys(contributors ?? {}),
      links: getContactLinks(contact),
      license: getLicense(license),
    }
  },

  liteloader({ liteloader }) {
    const { name, version, author, description, url } = liteloader!
    return { modId: name, name, version, description, authors: toList(author), links: withoutEmpty({ home: url }) }
  },
}

/**
 * A single value becomes a list of one, and an empty text or null becomes an empty list.
 */
const toList = <Item>(value: Item | Item[] | undefined): Item[] => (value ? ([value].flat() as Item[]) : [])

const getTomlLinks = ({ issueTrackerURL, updateJSONURL, displayURL }: ModsTomlEntry) =>
  withoutEmpty({ issues: issueTrackerURL, update: updateJSONURL, home: displayURL })

function getContactLinks(contact: unknown): ModLinks {
  // Object() turns undefined and null into an empty object, which can be destructured without an
  // error.
  const { issues, homepage, sources, irc, email } = Object(contact)
  return withoutEmpty({ issues, home: homepage, sources: [sources].flat()[0], irc, email })
}

function withoutEmpty(links: Record<keyof ModLinks, unknown> | Partial<Record<keyof ModLinks, unknown>>): ModLinks {
  // A link of the wrong type is dropped instead of making the whole mod unreadable.
  return Object.fromEntries(Object.entries(links).filter(([, link]) => link && typeof link === 'string'))
}

function getLicense(license: unknown): ModFile['license'] {
  // Of several licenses, the first one counts. It may be a text or a record with an id and a URL.
  const [first] = [license].flat()
  if (!first) return undefined
  if (typeof first === 'object') {
    const { id, url } = first as { id?: unknown; url?: unknown }
    return { name: toText(id), url: toText(url) || undefined }
  }
  return { name: toText(first) }
}
