/*
 * Checks that a concrete address is kept, with brackets round IPv6, and that a wildcard gives way
 * to one of the machine's own addresses.
 */
import type { NetworkInterfaceInfo } from 'node:os'
import { expect, test } from 'vitest'
import { typedHost } from './typedHost.ts'

const own = (address: string, family: 'IPv4' | 'IPv6', internal = false) =>
  ({ address, family, internal }) as NetworkInterfaceInfo
/**
 * The loopback and the IPv6 entry precede the wanted one, so both conditions have to work.
 */
const interfaces = {
  lo: [own('127.0.0.1', 'IPv4', true)],
  wlan0: [own('fe80::1', 'IPv6'), own('192.168.1.5', 'IPv4')],
}

test.each([
  ['127.0.0.1', '127.0.0.1'],
  ['::1', '[::1]'],
  ['0.0.0.0', '192.168.1.5'],
  ['::', '192.168.1.5'],
])('a service that listens on %s is reached at %s', (address, typed) => {
  expect(typedHost(address, interfaces)).toBe(typed)
})
