import type { FactKind } from '../../../store/chats/facts.ts'

/** Words by which a question is about the character's memory. */
export const remembering =
  /记得|记不记|记住|记着|记性|忘了|忘记|忘没忘|没忘|印象|想得?起来?|来着|知道我|知不知道我|了解我|关于我|我.{0,8}(说|讲|提|聊|告诉你)(过|的)/

/** Requests that need no question mark: "说说你记得我什么". */
export const testing = /^(你来?)?(说说|讲讲|说一下|说出|告诉我|考考你|猜猜)/

/** Reminders, promises for the future and the user's own forgetting use the same words. */
export const notRemembering =
  /^你?(要|一定要|千万)?(记得|别忘了?)(要|去|吃|喝|带|早|按时|提醒|叫我)|会.{0,4}(记得|记住|忘)|我(又|都|也|是不是|怎么)*(忘|不记得|记不|想不起)|知道我(有多|为什么|在想|今天|现在|刚)|第一句|上一句|刚才那句/

/** Questions about the user that only memory can answer, though they don't name it. */
export const aboutUser =
  /我(的|家的?)?(名字|生日|工作|职业|爱好|宠物|猫|狗|老家)(是|叫|在)?(什么|哪|几|多少|谁)|我是(哪里|哪儿|什么地方)人|我是(做|干)(什么|哪行)|我(什么时候|哪天|几号)过?生日|我(明天|后天|今晚|下?周.)(要|有|打算)(去|做|干)?(什么|嘛|哪)/

/** The kind of fact that a question asks for; the first that fits counts. */
export const askedKinds: [kind: FactKind, words: RegExp][] = [
  ['birthday', /生日|出生|哪天生/],
  ['pet', /养|宠物|猫|狗|乌龟|兔|鸟|金鱼|仓鼠|鹦鹉|毛孩子/],
  ['dislikes', /不喜欢|不爱|讨厌|受不了|不[吃喝]|忌口/],
  ['likes', /喜欢|爱[吃喝看听玩好的]|最爱|口味|喜好/],
  ['plan', /计划|打算|安排|要[去做干]|明天|后天|周[一二三四五六日末]|今晚/],
  ['job', /工作|职业|上班|哪一?行|是[做干](什么|嘛)/],
  ['place', /(?<![记不])住(?!院)|哪[里儿]?的?人|在哪|城市|老家|来自/],
  ['name', /名字|叫什么|叫我|称呼|我是谁|我姓|我叫/],
]

/** What is left of a question without these says what it is about. */
export const questionWords =
  /还|记不记得|记得|记住|记着|记性|忘没忘|忘记|没忘|忘|印象|想得?起来?|知不知道|知道|了解|多少|哪些|一些|事情?|告诉|考考|说说|讲讲|一下|到底|不会|[说讲提聊]过?|之前|以前|上次|关于|什么|来着|[我你]们?|[跟和对有都不没么些是的了吗呢吧啊呀]/g
