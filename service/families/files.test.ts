/*
 * Checks how stored files are served: whole, in byte ranges, and to their owner alone.
 */
import { expect, test } from 'vitest'
import { files } from '../store/files.ts'
import { testService } from '../testService.ts'
import { fileAddress } from './files.ts'

function recording() {
  const made = testService()
  const { account, headers } = made.logIn()
  // Each of the ten bytes is the digit of its own position, so a body shows at once which range
  // was sent.
  const file = { purpose: 'voice', type: 'audio/wav', bytes: Buffer.from('0123456789') }
  return {
    ...made,
    headers,
    address: fileAddress(made.store.use(files).add(account, file, made.now()), 'wav'),
  }
}

// "-3" asks for the last three bytes, an end past the file is cut to byte 9, and a start at 10
// lies beyond the last byte, hence 416.
test.each([
  ['', 200, '0123456789', null],
  ['bytes=2-4', 206, '234', 'bytes 2-4/10'],
  ['bytes=8-', 206, '89', 'bytes 8-9/10'],
  ['bytes=-3', 206, '789', 'bytes 7-9/10'],
  ['bytes=9-99', 206, '9', 'bytes 9-9/10'],
  ['bytes=10-', 416, '', 'bytes */10'],
])('the range "%s" of a file answers %i', async (range, status, body, contentRange) => {
  const { ask, headers, address } = recording()
  const response = await ask(address, { headers: { ...headers, range } })
  expect([response.status, await response.text(), response.headers.get('content-range')]).toEqual([
    status,
    body,
    contentRange,
  ])
})

test('another account cannot read a file', async () => {
  const { ask, logIn, address } = recording()
  expect((await ask(address, logIn())).status).toBe(404)
})
