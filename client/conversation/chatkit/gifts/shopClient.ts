import { type Fields, recordOf } from '../../../../contract/fields.ts'
import { buys, lostPurchase, openRequests } from '../../../shell/requests/openRequests.ts'
import { at, raw } from '../../../shell/requests/requestTable.ts'

/** A body that isn't JSON, such as a gateway's error page, becomes a refusal that quotes it. */
async function replyOf(request: Promise<Response>, onAnswer = () => {}): Promise<Fields> {
  const response = await request
  const body = await response.text()
  try {
    const reply = recordOf(JSON.parse(body))
    onAnswer()
    return reply
  } catch {
    return { success: false, error: `接口异常(HTTP ${response.status})：${body.slice(0, 120)}` }
  }
}

const get = raw((path: string) => ['GET', path])
const post = raw((purpose: string, path: string, body: Fields) => [buys(purpose), 'POST', path, body])

const GIFT = '/api/gift/send'
const ORDER = '/api/shop/order'

const purposeOf = (path: string, target: string) => [path, target].join('_')

/**
 * Purchases of one kind for one receiver. One whose answer was lost is sent as it was the last time, with the consent
 * given then, so that the service knows it again and takes nothing twice, also after a reload.
 */
function purchase(path: string) {
  return (body: Fields & { agent_id: string }, mayExchange: boolean) => {
    const purpose = purposeOf(path, body.agent_id)
    const agreed = { ...body, confirm: true }
    const lost = openRequests.find(purpose)?.about
    const sent = [body, agreed].find((one) => JSON.stringify(one) === lost) ?? (mayExchange ? agreed : body)
    return replyOf(post(purpose, path, sent), () => openRequests.close(purpose))
  }
}

export const shopClient = {
  wallet: () => replyOf(get('/api/user/star-wallet')),
  giftShop: (target: string) => replyOf(get(at`/api/gift/shop?agent_id=${target}`)),
  menu: (target: string) => replyOf(get(at`/api/shop/menu?agent_id=${target}`)),
  sendGift: purchase(GIFT),
  order: purchase(ORDER),
  /** The last purchase for a receiver, when its answer was lost. */
  lostGift: (target: string) => lostPurchase(purposeOf(GIFT, target)),
  lostOrder: (target: string) => lostPurchase(purposeOf(ORDER, target)),
}
