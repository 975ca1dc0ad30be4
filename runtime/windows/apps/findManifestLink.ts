import { Parser } from 'htmlparser2'

/** Finds the manifest's URL in the head of a launcher page. It may be relative. */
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
