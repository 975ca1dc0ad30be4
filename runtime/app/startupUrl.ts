import type { Logger } from '../core/logs/Logger.ts'

/** Returns the URL of a launcher page from the command line: "--url=<URL>" or "tarq://launcher/app?url=<URL>". */
export function getUrlFromArguments(args: string[], logger: Logger): string | undefined {
  if (args.length === 0) return undefined
  const option = args.find((argument) => argument.startsWith('--url=') && argument !== '--url=')
  if (option) return option.slice('--url='.length)

  logger.log("Didn't find --url options")
  for (const argument of args) {
    // `new URL` throws on malformed text, so such arguments are skipped first.
    if (!argument.startsWith('tarq://') || !URL.canParse(argument)) continue
    const { host, pathname, searchParams } = new URL(argument)
    const url = searchParams.get('url')
    if (host === 'launcher' && pathname === '/app' && url) return url
  }
  logger.log("Didn't find tarq:// protocol")
  return undefined
}
