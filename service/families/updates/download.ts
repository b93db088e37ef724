import { buffer } from 'node:stream/consumers'
import { Refusal } from '../../guards/refusal.ts'

const MOST_REDIRECTS = 5

export const isSecureAddress = (address: string) => /^https:\/\//i.test(address)

/** Follows redirects by hand, so that no step leaves https. */
async function secureFetch(address: string, signal: AbortSignal, redirects = 0): Promise<Response> {
  if (!isSecureAddress(address)) throw new Refusal(502, '更新地址必须使用 https')
  const response = await fetch(address, { redirect: 'manual', signal })
  const next = response.status >= 300 && response.status < 400 && response.headers.get('location')
  if (!next || redirects >= MOST_REDIRECTS) return response
  await response.body?.cancel()
  return secureFetch(new URL(next, address).href, signal, redirects + 1)
}

/** The body as it arrives. Throws a `Refusal` whose text is for the user. */
export async function* downloadPieces(address: string, mostBytes: number, timeoutMs: number) {
  try {
    const response = await secureFetch(address, AbortSignal.timeout(timeoutMs))
    if (!response.ok || !response.body) throw new Refusal(502, `更新服务器返回 ${response.status}`)
    let size = 0
    for await (const piece of response.body) {
      size += piece.length
      if (size > mostBytes) throw new Refusal(502, '更新文件过大')
      yield piece
    }
  } catch (failure) {
    throw failure instanceof Refusal ? failure : new Refusal(502, '无法连接更新服务器')
  }
}

export const download = (address: string, mostBytes: number, timeoutMs: number): Promise<Buffer> =>
  buffer(downloadPieces(address, mostBytes, timeoutMs))

/** Quicker than the client's own limit for a check, so that the user hears the reason. */
export async function readManifest(address: string): Promise<unknown> {
  const bytes = await download(address, 256 * 1024, 8000)
  try {
    return JSON.parse(new TextDecoder().decode(bytes))
  } catch {
    throw new Refusal(502, '更新信息无法读取')
  }
}
