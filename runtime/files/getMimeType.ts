/** MIME type of a file by its content, such as "image/png"; undefined if it is unknown. */
export async function getMimeType(path: string): Promise<string | undefined> {
  const { fileTypeFromFile } = await import('file-type')
  return (await fileTypeFromFile(path))?.mime
}
