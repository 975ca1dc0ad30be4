/**
 * URL from which this machine's downloads get a file that a friend shares.
 * @param address "peer:" URL, with the id of the friend's launcher as its host, and the path of the file
 * @param port of the local server for friends' files
 */
export function getPeerDownloadUrl(address: string, port: number): string {
  const { protocol, host, pathname } = new URL(address)
  if (protocol !== 'peer:') throw new Error(`Bad url: ${address}`)
  const path = Buffer.from(decodeURIComponent(pathname)).toString('base64url')
  return `http://localhost:${port}/files/${host}?path=${path}`
}
