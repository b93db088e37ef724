import { networkInterfaces } from 'node:os'

/** The host that people type to reach a service listening on `address`, which may stand for all of the machine's own. */
export function typedHost(address: string, interfaces = networkInterfaces()) {
  if (!['0.0.0.0', '::'].includes(address)) return address.includes(':') ? `[${address}]` : address
  const outward = Object.values(interfaces)
    .flatMap((addresses) => addresses ?? [])
    .find(({ family, internal }) => family === 'IPv4' && !internal)
  return outward?.address ?? 'localhost'
}
