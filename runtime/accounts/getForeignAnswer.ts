import { NetworkException } from '#shared/exceptions/Exception'

/** What has answered in place of the server, if anything did: the way there refuses or wants a sign-in of its own, or the server has trouble. */
export function getForeignAnswer(error: unknown): { url: string; statusCode?: number } | undefined {
  const { url, statusCode } = Object(error instanceof NetworkException ? error.exception : error) as { url?: string; statusCode?: number }
  return url ? { url, statusCode } : undefined
}
