import { runProgram } from './runProgram.ts'

export interface SystemProxy {
  /** URL of the proxy; empty for none. */
  address: string
  /** Hosts that are reached without the proxy. A "*" stands for any text. */
  exceptions: string[]
}

const WINDOWS_KEY = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings'

/** Finds the proxy that the user has set. Environment variables take precedence over the system's settings. */
export async function findSystemProxy(): Promise<SystemProxy> {
  const proxy = readProxyVariables(process.env)
  if (proxy.address) return proxy
  if (process.platform === 'win32') return readInternetSettings((await runProgram('reg', ['query', WINDOWS_KEY])).output)
  if (process.platform === 'darwin') return readNetworkPreferences((await runProgram('scutil', ['--proxy'])).output)
  return proxy
}

export function readProxyVariables(variables: Record<string, string | undefined>): SystemProxy {
  const get = (name: string) => variables[name] || variables[name.toLowerCase()] || ''
  return {
    address: toAddress(get('HTTPS_PROXY') || get('ALL_PROXY')),
    exceptions: get('NO_PROXY')
      .split(/[\s,]+/)
      .filter(Boolean),
  }
}

/**
 * Finds the proxy in the settings of Windows.
 * @param output lines such as "    ProxyServer    REG_SZ    proxy.example:8080"
 */
export function readInternetSettings(output: string): SystemProxy {
  const get = (name: string) => new RegExp(`^ +${name} +REG_\\w+ +(.*?)\\s*$`, 'm').exec(output)?.[1] ?? ''
  if (get('ProxyEnable') !== '0x1') return { address: '', exceptions: [] }
  // Either one proxy for all protocols, or "http=proxy.example:80;https=proxy.example:81".
  const servers = get('ProxyServer').split(';')
  const find = (prefix: string) => servers.find((server) => server.startsWith(prefix))?.slice(prefix.length)
  const server = find('https=') ?? find('http=') ?? servers.find((each) => !each.includes('=')) ?? ''
  return { address: toAddress(server), exceptions: get('ProxyOverride').split(';').filter(Boolean) }
}

/**
 * Finds the proxy in the settings of macOS.
 * @param output lines such as "  HTTPSProxy : proxy.example", with the exceptions as a numbered list
 */
export function readNetworkPreferences(output: string): SystemProxy {
  const get = (name: string) => new RegExp(`^ *${name} : (.*)$`, 'm').exec(output)?.[1]
  const kind = ['HTTPS', 'HTTP'].find((each) => get(`${each}Enable`) === '1')
  return {
    address: kind ? toAddress(`${get(`${kind}Proxy`)}:${get(`${kind}Port`)}`) : '',
    exceptions: [...output.matchAll(/^ *\d+ : (.*)$/gm)].map(([, host]) => host!),
  }
}

const toAddress = (server: string) => (!server || server.includes('://') ? server : `http://${server}`)
