/*
 * Converts a project from Modrinth's API into the same market-independent detail that CurseForge
 * mods are converted to. The HTML text is left to the caller, which renders it from the project's
 * body. Small helpers return lists of one or no entry, so that absent links and facts vanish when
 * they are spread.
 */
import type { ModrinthCategoryTag, ModrinthProject } from '#shared/market/modrinth'
import type { ProjectDetail } from '../panel/ProjectDetail.ts'

type Translate = (key: string) => string

export function describeModrinthProject(
  project: ModrinthProject,
  { t, translateCategory, tags }: { t: Translate; translateCategory: Translate; tags: ModrinthCategoryTag[] },
): Omit<ProjectDetail, 'htmlContent'> {
  const link = (name: string, url?: string | null) => (url ? [{ icon: 'open_in_new', name, url }] : [])
  // An empty value drops the whole row, such as a license with neither name nor id. A null address
  // becomes undefined, and the row then has no link.
  const info = (icon: string, name: string, value?: string, url?: string | null) => (value ? [{ icon, name, value, url: url ?? undefined }] : [])
  // Only these three values are translated. Another one is shown as it came, rather than being
  // looked up under a translation key that may not exist.
  const describeSide = (side: string) => (['required', 'optional', 'unsupported'].includes(side) ? t(`modrinth.environments.${side}`) : side)
  return {
    id: project.id,
    icon: project.icon_url ?? '',
    title: project.title,
    description: project.description,
    author: '',
    url: `https://modrinth.com/${project.project_type}/${project.slug}`,
    downloadCount: project.downloads,
    follows: project.followers,
    modLoaders: project.loaders,
    archived: project.status === 'archived',
    categories: project.categories.flatMap((name) => {
      // The project names its categories only, and the icon comes from the tag of the same name. A
      // category without a tag is left out, so the list is empty as long as no tags are given.
      const tag = tags.find((each) => each.name === name)
      return tag ? [{ id: name, name: translateCategory(name), iconHTML: tag.icon }] : []
    }),
    externals: [
      ...link('Discord', project.discord_url),
      ...link(t('modrinth.issueUrl'), project.issues_url),
      ...link(t('modrinth.sourceUrl'), project.source_url),
      ...link(t('modrinth.wikiUrl'), project.wiki_url),
    ],
    info: [
      ...info('desktop_windows', t('modrinth.clientSide'), describeSide(project.client_side)),
      ...info('storage', t('modrinth.serverSide'), describeSide(project.server_side)),
      ...info('description', t('modrinth.license'), project.license?.name || project.license?.id, project.license?.url),
      ...info('code', t('modrinth.projectId'), project.id),
    ],
    galleries: project.gallery.map(({ title, description, created, url, raw_url: rawUrl }) => ({
      title: title ?? '',
      description: description ?? '',
      date: created,
      url,
      rawUrl,
    })),
  }
}
