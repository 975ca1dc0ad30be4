import type { DesktopHost } from '#host/DesktopHost'

/** The system's own way to draw without a graphics card. */
const SOFTWARE_RENDERER = 0x1414

export const NVIDIA = 0x10de

/** The makers of the graphics cards, by their numbers. */
export async function listGraphicsVendors(host: Pick<DesktopHost, 'getGraphicsAdapters'>): Promise<number[]> {
  return (await host.getGraphicsAdapters()).map(({ vendorId }) => vendorId).filter((id) => id !== SOFTWARE_RENDERER)
}
