import { gateway4async } from 'default-gateway'
import { runProgram } from '#host/system/runProgram'

/** The address of the router that leads to the internet. Fails where there is none. */
export async function findGateway(): Promise<string> {
  if (process.platform !== 'win32') return (await gateway4async()).gateway
  // The library asks "wmic", which Windows 11 no longer brings along.
  return parseRouteTable((await runProgram('route', ['print', '-4', '0.0.0.0'])).output)
}

/** Of what Windows prints, only the numbers are the same in every language: destination, mask, router, own address, cost. */
export function parseRouteTable(output: string): string {
  const routes = [...output.matchAll(/^ *0\.0\.0\.0 +0\.0\.0\.0 +([\d.]+) +[\d.]+ +(\d+) *\r?$/gm)]
  const [cheapest] = routes.sort((a, b) => Number(a[2]) - Number(b[2]))
  if (!cheapest) throw new Error('No router leads to the internet')
  return cheapest[1]!
}
