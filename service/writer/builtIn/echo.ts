import type { Clause } from './clauses.ts'
import { people } from './phrases/words.ts'

const LONGEST = 11

const lead =
  /^(然后|后来|但是|但|可是|不过|其实|就是|结果|因为|所以|而且|反正|只是|感觉|好像|好像是|原来|突然|忽然|今天|今晚|昨天|昨晚|刚才|刚刚|刚|现在|最近|早上|晚上|中午|下午|每次|每天|上周|周末|唉+|哎+|诶|啊|嗯|哈哈+|对了|话说|说实话|老实说|有时候|[、：\s])+(?!的)/
const tail = /[啊呀吧呢哦哈啦嘛喔噢哟欸耶\s。！!～~…，,]+$/u
const nearMe = new RegExp(`^(我|俺)(?=家|的|们?(?:${people.replaceAll('我', '')}|班|组|公司))`)
const swapped: Record<string, string> = { 我: '你', 俺: '你', 咱: '你', 你: '我', 您: '我' }

/** "Next to me a child was always kicking my seat": the end of it is what matters. */
const core =
  /^.*(?=一直|老是|总是|突然|忽然|居然|竟然|偷偷|直接|全都|第一次|差点|终于|被|还在|又在|正在)|^.*(?:说|了)(?=.{4,})/

/** Mirrors a statement for use in a reply: "他们说我经验不够" becomes 说你经验不够. Undefined when it would sound odd. */
export function echoOf({ text, asks }: Clause): string | undefined {
  if (asks) return
  const bare = text.replace(lead, '').replace(tail, '')
  const said = nearMe.test(bare)
    ? bare
    : bare.replace(/^(我|俺|咱)们?(自己)?(就|也|都|还|又|已经|真的|把|是)*(?=.{2})/u, '')
  const short = said.length > 8 ? said.replace(core, '') : said
  const back = short.replace(/[我俺咱你您]/gu, (one) => swapped[one] ?? one)
  const isPlain = /^[\p{Script=Han}A-Za-z0-9%]+$/u.test(back)
  return isPlain && back.length > 1 && back.length <= LONGEST ? back : undefined
}
