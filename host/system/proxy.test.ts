import { expect, test } from 'vitest'
import { readInternetSettings, readNetworkPreferences, readProxyVariables } from './proxy.ts'

const windows = (server: string, isOn = 1) => `
HKEY_CURRENT_USER\\Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings
    ProxyEnable    REG_DWORD    0x${isOn}\r
    ProxyServer    REG_SZ    ${server}\r
    ProxyOverride    REG_SZ    *.school.example;<local>\r
`

const mac = (isOn: number) => `<dictionary> {
  ExceptionsList : <array> {
    0 : *.school.example
    1 : <local>
  }
  HTTPEnable : 0
  HTTPSEnable : ${isOn}
  HTTPSPort : 8080
  HTTPSProxy : proxy.example
}`

test.each([
  ['variables', readProxyVariables({ https_proxy: 'http://proxy.example:8080', NO_PROXY: '*.school.example, <local>' })],
  ['a variable without a scheme', readProxyVariables({ ALL_PROXY: 'proxy.example:8080', no_proxy: '*.school.example,<local>' })],
  ['Windows', readInternetSettings(windows('proxy.example:8080'))],
  ['Windows with one for each kind', readInternetSettings(windows('http=other:80;https=proxy.example:8080;socks=other:1'))],
  ['macOS', readNetworkPreferences(mac(1))],
])('the proxy of the system is read from %s', (_source, proxy) => {
  expect(proxy).toEqual({ address: 'http://proxy.example:8080', exceptions: ['*.school.example', '<local>'] })
})

test('a proxy that is off is none', () => {
  const all = [readProxyVariables({}), readInternetSettings(windows('proxy.example:8080', 0)), readInternetSettings(''), readNetworkPreferences(mac(0))]
  expect(all.map(({ address }) => address)).toEqual(['', '', '', ''])
})
