/*
 * Turns an entry, even a partial or absent one, into a complete panel detail: missing texts become
 * empty, missing counts become 0, and details that an entry does not carry start out blank.
 */
import type { ProjectEntry } from '../../content/ProjectEntry.ts'
import type { ProjectDetail } from './ProjectDetail.ts'

export function describeEntry(entry: Partial<ProjectEntry<any>> = {}): ProjectDetail {
  const { id = '', icon = '', title = '', description = '', descriptionTextComponent, author = '', downloadCount = 0, followerCount = 0 } = entry
  return {
    ...{ id, icon, title, description, descriptionTextComponent, author, downloadCount, follows: followerCount },
    ...{ url: '', htmlContent: '' },
    ...{ categories: [], modLoaders: [], externals: [], galleries: [], info: [] },
  }
}
