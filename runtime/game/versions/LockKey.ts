/** The locks of everything that several services write to. Keys are compared whole: none covers another. */
export const LockKey = {
  versions: 'versions',
  libraries: 'libraries',
  assets: 'assets',
  version: (id: string) => `versions/${id}`,
  instance: (path: string) => `instances/${path}`,
  instanceRemove: (path: string) => `instances/${path}/remove`,
  shaderpacks: (path: string) => `shaderpacks/${path}`,
  resourcepacks: (path: string) => `resourcepacks/${path}`,
} as const
