/** What kind of file it is by its content, such as "image/png"; nothing for kinds that nobody knows. */
export async function getMimeType(path: string): Promise<string | undefined> {
  const { fileTypeFromFile } = await import('file-type')
  return (await fileTypeFromFile(path))?.mime
}
