/*
 * Answers with a fixed status and the package's version.
 */
import { Hono } from 'hono'
import { version } from '../../package.json'

export function health() {
  return new Hono().get('/', (c) => c.json({ status: 'ok', version }))
}
