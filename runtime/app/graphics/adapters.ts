import type { DesktopHost } from '#host/DesktopHost'

/** Vendor id of Windows' software renderer, which draws without a graphics card. */
const SOFTWARE_RENDERER = 0x1414

export const NVIDIA = 0x10de

export async function listGraphicsVendors(host: Pick<DesktopHost, 'getGraphicsAdapters'>): Promise<number[]> {
  return (await host.getGraphicsAdapters()).map(({ vendorId }) => vendorId).filter((id) => id !== SOFTWARE_RENDERER)
}
