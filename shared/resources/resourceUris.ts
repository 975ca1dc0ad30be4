// By these names the resource index finds the file that it already has of a market's file.

export const getCurseforgeFileUri = (file: { modId: number; id: number }) => `curseforge:${file.modId}:${file.id}`

export const getModrinthVersionFileUri = (version: { project_id: string; id: string; filename: string }) =>
  `modrinth:${version.project_id}:${version.id}:${version.filename}`
