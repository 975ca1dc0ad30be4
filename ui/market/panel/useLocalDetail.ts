/*
 * Builds the panel's data for a project from the files of its entry. The files become versions,
 * with the path as id by default; the selected version leads back through that id to its file, and
 * the file supplies the size, the hash and whatever `getMore` adds. The selection is provided to
 * the components below, so a choice made there recomputes `file` and `detail` here.
 */
import { computed, provide, ref } from 'vue'
import { useI18n } from 'vue-i18n'
import type { ProjectEntry } from '../../content/ProjectEntry.ts'
import type { ProjectFile } from '../../instance/content/ProjectFile.ts'
import { getFileSize } from '../../kit/getFileSize.ts'
import { basename } from '../../shell/util/basename.ts'
import { describeEntry } from './describeEntry.ts'
import { kSelectedVersion, type ProjectDetail, type ProjectInfo, type ProjectVersion } from './ProjectDetail.ts'

/**
 * Data for a project's panel that come from local files alone. Each file is shown as a version.
 * @param getMore returns further details of the selected file
 * @param describeVersion returns further details of a version
 */
export function useLocalDetail<File extends ProjectFile & { hash?: string }>(
  getEntry: () => ProjectEntry<File>,
  getMore: (file: File | undefined) => Partial<ProjectDetail> = () => ({}),
  describeVersion: (file: File) => Partial<ProjectVersion> = () => ({}),
) {
  const { t } = useI18n()
  const selectedVersion = ref<ProjectVersion>()
  provide(kSelectedVersion, selectedVersion)

  // The result of `describeVersion` is spread last and can replace any default, even the id. A
  // version whose id is not the file's path would no longer be matched by `file` below.
  const versions = computed(() =>
    getEntry().files.map((file): ProjectVersion => ({
      id: file.path,
      name: basename(file.path) || getEntry().title,
      version: file.version,
      type: 'release',
      installed: getEntry().installed.includes(file),
      disabled: !file.enabled,
      downloadCount: 0,
      loaders: [],
      minecraftVersion: '',
      createdDate: '',
      changelogLoading: false,
      ...describeVersion(file),
    })),
  )
  // Undefined until a version is selected, and again when the selected path is no longer among the
  // files.
  const file = computed(() => getEntry().files.find(({ path }) => path === selectedVersion.value?.id))

  const info = computed((): ProjectInfo[] => {
    const { size, hash } = file.value ?? {}
    // Both rows are shown or neither: a file with a size of 0 or without a hash gets none.
    if (!size || !hash) return []
    return [
      { icon: '123', name: t('fileDetail.fileSize'), value: getFileSize(size) },
      { icon: 'tag', name: t('fileDetail.hash'), value: hash },
    ]
  })
  const detail = computed((): ProjectDetail => {
    const more = getMore(file.value)
    // `more` overrides the entry's fields, but its info rows are kept and come before size and
    // hash.
    return { ...describeEntry(getEntry()), ...more, info: [...(more.info ?? []), ...info.value] }
  })

  return { versions, selectedVersion, file, detail }
}
