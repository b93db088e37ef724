import { type Fields, recordOf } from '../../../../contract/fields.ts'
import { at, raw } from '../../../shell/requests/requestTable.ts'

/** A body that isn't JSON, such as a gateway's error page, becomes a refusal that quotes it. */
async function replyOf(request: Promise<Response>): Promise<Fields> {
  const response = await request
  const body = await response.text()
  try {
    return recordOf(JSON.parse(body))
  } catch {
    return { success: false, error: `接口异常(HTTP ${response.status})：${body.slice(0, 120)}` }
  }
}

const get = raw((path: string) => ['GET', path])
const post = raw((path: string, body: Fields) => ['POST', path, body])

export const shopClient = {
  wallet: () => replyOf(get('/api/user/star-wallet')),
  giftShop: (target: string) => replyOf(get(at`/api/gift/shop?agent_id=${target}`)),
  menu: (target: string) => replyOf(get(at`/api/shop/menu?agent_id=${target}`)),
  sendGift: (body: Fields) => replyOf(post('/api/gift/send', body)),
  order: (body: Fields) => replyOf(post('/api/shop/order', body)),
}
