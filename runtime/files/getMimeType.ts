/** Detects a file's type by its content. Returns for example "image/png"; undefined if it is unknown. */
export async function getMimeType(path: string): Promise<string | undefined> {
  const { fileTypeFromFile } = await import('file-type')
  return (await fileTypeFromFile(path))?.mime
}
