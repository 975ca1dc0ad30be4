/**
 * Where this machine's downloads get a file that a friend shares.
 * @param address a "peer:" address: the host names the friend's launcher, the path is that of the file
 * @param port of the server that has the files of friends
 */
export function getPeerDownloadUrl(address: string, port: number): string {
  const { protocol, host, pathname } = new URL(address)
  if (protocol !== 'peer:') throw new Error(`Bad url: ${address}`)
  const path = Buffer.from(decodeURIComponent(pathname)).toString('base64url')
  return `http://localhost:${port}/files/${host}?path=${path}`
}
