import { Parser } from 'htmlparser2'

/** The address of the manifest that a launcher page names in its head, as it is written there. */
export function findManifestLink(html: string): string | undefined {
  const open: string[] = []
  let link: string | undefined
  const parser = new Parser({
    onopentag(name, { rel, href }) {
      if (open.join(' ') === 'html head' && name === 'link' && rel === 'launcher-manifest') link ??= href ?? ''
      open.push(name)
    },
    onclosetag() {
      open.pop()
    },
  })
  parser.end(html)
  return link || undefined
}
