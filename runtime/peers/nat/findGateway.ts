import { gateway4async } from 'default-gateway'
import { runProgram } from '#host/system/runProgram'

/** Address of the router that leads to the internet. Rejects if there is none. */
export async function findGateway(): Promise<string> {
  if (process.platform !== 'win32') return (await gateway4async()).gateway
  // The library that finds the router calls "wmic", which Windows 11 no longer has.
  return parseRouteTable((await runProgram('route', ['print', '-4', '0.0.0.0'])).output)
}

/** Reads the output of "route print". Its columns are the same in every language: destination, mask, router, own address, cost. */
export function parseRouteTable(output: string): string {
  const routes = [...output.matchAll(/^ *0\.0\.0\.0 +0\.0\.0\.0 +([\d.]+) +[\d.]+ +(\d+) *\r?$/gm)]
  const [cheapest] = routes.sort((a, b) => Number(a[2]) - Number(b[2]))
  if (!cheapest) throw new Error('No router leads to the internet')
  return cheapest[1]!
}
