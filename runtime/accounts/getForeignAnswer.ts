import { NetworkException } from '#shared/exceptions/Exception'

/** URL and status if a sign-in server is failing, or something else has answered in its place, such as a network that blocks it. */
export function getForeignAnswer(error: unknown): { url: string; statusCode?: number } | undefined {
  const { url, statusCode } = Object(error instanceof NetworkException ? error.exception : error) as { url?: string; statusCode?: number }
  return url ? { url, statusCode } : undefined
}
