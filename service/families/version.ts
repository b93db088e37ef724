import { Hono } from 'hono'
import { version as current } from '../../package.json'
import type { Service } from '../service.ts'

export function version(_service: Service) {
  return new Hono().get('/', (c) => c.json({ version: current }))
}
