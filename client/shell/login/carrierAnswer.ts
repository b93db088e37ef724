type CarrierAnswer =
  { kind: 'token'; token: string } | { kind: 'noCellular' } | { kind: 'failed'; text: string }

const TOO_SLOW = '600015'

/** What the carrier said to the one-tap login: an object, or JSON text of one. */
export function carrierAnswer(result: unknown): CarrierAnswer {
  let answer: Record<string, unknown>
  try {
    answer = (typeof result === 'string' ? JSON.parse(result) : result) ?? {}
  } catch {
    return { kind: 'failed', text: '结果解析失败' }
  }
  const { code, token, msg } = answer
  if (String(code) === '0' && typeof token === 'string' && token) return { kind: 'token', token }
  if (String(code) === '-5') return { kind: 'noCellular' }
  return { kind: 'failed', text: failureWords(typeof msg === 'string' ? msg.trim() : '') }
}

/** The carrier's own service answers in JSON, which is nothing to show. */
function failureWords(message: string): string {
  if (!message) return '一键登录未成功（请确认已插入手机卡并开启流量）'
  if (!message.startsWith('{')) return message
  try {
    const { code, resultCode, msg, error } = JSON.parse(message)
    const isSlow =
      [code, resultCode].map(String).includes(TOO_SLOW) || [msg, error].map(String).join().includes('超时')
    if (isSlow) return '运营商确认较慢，请稍后重试'
  } catch {
    // Falls through to the general message
  }
  return '登录失败，请稍后重试或使用验证码登录'
}
