import { expect, test } from 'vitest'
import { parseRouteTable } from './findGateway.ts'

test('the router that Windows prefers is read from its table of routes, in any language', () => {
  const table = [
    'Aktive Routen:',
    '     Netzwerkziel    Netzwerkmaske          Gateway    Schnittstelle Metrik',
    '          0.0.0.0          0.0.0.0         26.0.0.1      26.10.20.30   9257',
    '          0.0.0.0          0.0.0.0   Auf Verbindung         10.8.0.2      5',
    '          0.0.0.0          0.0.0.0    192.168.178.1   192.168.178.20     35',
    'Ständige Routen:',
    '          0.0.0.0          0.0.0.0       172.16.0.1       1',
  ]
  expect(parseRouteTable(table.join('\r\n'))).toBe('192.168.178.1')
  expect(() => parseRouteTable(table[1]!)).toThrow('No router')
})
