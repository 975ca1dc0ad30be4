/** Lock keys for files that several services write. Keys are independent: "versions" does not lock "versions/1.20.1". */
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
