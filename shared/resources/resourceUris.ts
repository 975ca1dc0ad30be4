// Keys under which the resource index stores files from markets, so that they are not downloaded twice.

export const getCurseforgeFileUri = (file: { modId: number; id: number }) => `curseforge:${file.modId}:${file.id}`

export const getModrinthVersionFileUri = (version: { project_id: string; id: string; filename: string }) =>
  `modrinth:${version.project_id}:${version.id}:${version.filename}`
