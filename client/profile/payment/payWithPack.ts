import { type Fields, recordOf, textOf } from '../../../contract/fields.ts'
import { callNative, hasNative } from '../../shell/native/nativeBridge.ts'
import { showToast } from '../../shell/notices/notices.ts'
import type { CreditsApi } from '../creditsRequest.ts'
import type { RechargePack } from './packs.ts'
import { openPayWindow, payAddressOf } from './payAddress.ts'
import { hasAlipayWap, startWapPayment } from './wapPayment.ts'

declare global {
  interface Window {
    /** The payment app's answer, as JSON text or an object. */
    __alipayResult?: (result?: unknown) => void
  }
}

const CREDITING_MS = 1500

/** The payment app's codes after which the web page takes over. */
const webInstead = new Map([
  ['-5', '未检测到支付宝 App，改用网页支付'],
  ['-6', '支付宝支付服务不可用，改用网页支付'],
])

/** Gets the address of a pay page whose window was blocked. */
type OnBlocked = (address: string) => void

/** `reply` is undefined when none came. */
function tellNoOrder(reply: Fields | undefined) {
  showToast(reply ? textOf(reply.error) || '创建订单失败' : '创建订单失败：网络错误', 'error')
}

/** Orders the pack for payment on a web page. `address` is missing when the service refused; undefined without a reply. */
export async function createWebOrder({ plan_name, amount }: RechargePack, api: CreditsApi) {
  const reply = await api('makes', 'POST', '/api/afdian/alipay-create', { plan_name, amount }).catch(
    () => undefined,
  )
  return reply && { reply, address: reply.ok ? payAddressOf(reply.pay_url) : undefined }
}

async function startWebPay(pack: RechargePack, api: CreditsApi, onBlocked: OnBlocked) {
  const order = await createWebOrder(pack, api)
  if (!order?.address) return tellNoOrder(order?.reply)
  if (!openPayWindow(order.address)) onBlocked(order.address)
  showToast('请在支付宝页面中完成付款，付款后点击"刷新积分"', 'info')
}

interface AlipaySdkResult {
  resultStatus: string
  memo: string
}

function sdkResultOf(result: unknown): AlipaySdkResult {
  try {
    const { resultStatus, memo } = recordOf(typeof result === 'string' ? JSON.parse(result) : result)
    return { resultStatus: textOf(resultStatus), memo: textOf(memo) }
  } catch {
    return { resultStatus: '-9', memo: '结果解析失败' }
  }
}

async function startAppPay(
  pack: RechargePack,
  api: CreditsApi,
  refresh: () => unknown,
  onBlocked: OnBlocked,
) {
  const { plan_name, amount } = pack
  const reply = await api('makes', 'POST', '/api/afdian/alipay-create-app', { plan_name, amount }).catch(
    () => undefined,
  )
  const orderText = reply?.ok ? textOf(reply.order_str) : ''
  if (!orderText) return tellNoOrder(reply)

  showToast('正在调起支付宝...', 'info')
  window.__alipayResult = (result) => {
    window.__alipayResult = undefined
    const { resultStatus, memo } = sdkResultOf(result)
    const reason = webInstead.get(resultStatus)
    if (resultStatus === '9000') {
      showToast('支付成功，积分稍后到账', 'success')
      setTimeout(refresh, CREDITING_MS)
    } else if (reason) {
      showToast(reason, 'info')
      void startWebPay(pack, api, onBlocked)
    } else showToast(memo || '支付未完成', 'info')
  }
  callNative('alipayPay', orderText)
}

/** Pays by the best way that this device has. */
export async function payWithPack(
  pack: RechargePack | undefined,
  api: CreditsApi,
  refresh: () => unknown,
  onBlocked: OnBlocked,
) {
  if (!pack) return
  if (hasAlipayWap()) await startWapPayment({ api, pkg: pack, onPaid: refresh })
  else if (hasNative('alipayPay')) await startAppPay(pack, api, refresh, onBlocked)
  else await startWebPay(pack, api, onBlocked)
}
