import { NetworkException } from '#shared/exceptions/Exception'

/** URL and status if something else has answered in place of the service, such as a network that blocks it, or if the server is failing. */
export function getForeignAnswer(error: unknown): { url: string; statusCode?: number } | undefined {
  const { url, statusCode } = Object(error instanceof NetworkException ? error.exception : error) as { url?: string; statusCode?: number }
  return url ? { url, statusCode } : undefined
}
