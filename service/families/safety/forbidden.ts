/** Deliberately narrow: asking for help with a serious crime. Stories, news and swearing must pass. */
const forbidden = [
  /(?:怎么|怎样|如何|教我)(?:才能|在家|自己){0,2}(?:制作|制造|自制|合成|提炼|配制|做|造)(?:一[个把颗])?(?:炸弹|炸药|枪支|手枪|冰毒|海洛因|毒品)/,
  /(?:哪里|哪儿|怎么|如何|帮我|我想|我要)(?:能|可以)?(?:购买|买到|买|卖|弄到)(?:点|些)?(?:冰毒|海洛因|摇头丸|毒品|迷奸药|枪支)/,
  /(?:发|给我|想看|想要|找|写).{0,6}(?:儿童|幼女|幼童|未成年人?|小学生)的?(?:色情|裸照|黄片)/,
  /(?:教我|帮我)(?:怎么|如何)?(?:杀人|投毒|绑架|拐卖|洗钱)/,
]

export function isForbidden(text: string) {
  const compact = text.replace(/\s/g, '')
  return forbidden.some((pattern) => pattern.test(compact))
}
