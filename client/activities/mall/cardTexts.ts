/*
 * Turns a chat card's source and scopes into the texts shown for it; an unlisted source reads as
 * 兑换, while an unlisted scope appears by its raw key.
 */
import type { ChatCard } from '../../../contract/chat/chatCards.ts'

const sourceLabels = new Map([
  ['exchange', '商城兑换'],
  ['claim', '签到领取'],
  ['admin', '平台发放'],
  ['newcomer', '注册赠送'],
])

const scopeLabels = new Map([
  ['chat', '普通对话'],
  ['agent', '私聊'],
  ['group', '群聊'],
  ['image', '生图'],
  ['life', '生活模拟'],
  ['persona', '人设生成'],
  ['greeting', '开场白'],
])

export const cardName = ({ source }: ChatCard) => `畅聊卡（${sourceLabels.get(source) ?? '兑换'}）`
export const scopesText = ({ scopes }: ChatCard) =>
  `免扣：${scopes.map((scope) => scopeLabels.get(scope) ?? scope).join(' · ')}`
