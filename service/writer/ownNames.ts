// A name that is read wrongly renames the user for every character. So it is taken only from a sentence that can mean
// nothing else: "我叫" also means "I call for", and "叫我" also "make me".

const word = '(\\p{Script=Han}{2,4}?|[A-Za-z]{2,12})'
const greeting = '(?:你们?好|您好|大家好|嗨|哈[喽啰]|hi|hello|初次见面|早上好|晚上好)[呀啊，,~～\\s]*'
/** Where the name ends: with the sentence, or before more of an introduction. */
const end =
  '(?=[~～]*$|[\\s，,、~～]+(?:[你您请]|叫我|以后|也?可以|就?叫|很?高兴|初次|今年|来自|住|是|刚|\\d|我(?:是|住|在|来自|今年|家|喜欢|不|姓)))'

const pattern = (source: string) => new RegExp(source, 'iu')
const greeted = pattern(`^\\s*${greeting}(?:我叫|我是|叫我)\\s*${word}[呀哦哈]?${end}`)
const stated = pattern(`我的?名字(?:就?叫|就?是)\\s*${word}[呀哦哈]?${end}`)
const asked = pattern(
  `(?:^|[\\s，,])(?:(?:你们?|大家|就|都|也|以后|可以|请)*(?:可以|以后|请)就?[叫喊]我\\s*${word}(?:就好|就行|就可以|好了|吧|呀|哦)?|就?[叫喊]我\\s*${word}(?:就好|就行|就可以|好了))${end}`,
)
const called = pattern(`^\\s*我(?:就|是)?叫\\s*${word}[呀哦哈]?${end}`)
const nicknamed = pattern(`^\\s*我(?:就)?是([小老阿]\\p{Script=Han})[呀哦哈]?${end}`)
const bySurname = /我姓\p{Script=Han}[，,]\s*叫我((?:老|小)\p{Script=Han})/u

/** Words for doing, counting, relatives and taxis: no name holds them, or it isn't worth the doubt. */
const unlikely =
  /[我你他她它这那了的得不没出来去回到起床过着上下停醒睡吃喝饭走滚做看听写班早声找办帮接送怎一两三四五六七八九十几份个次爸妈爷奶姥姨叔舅哥姐弟妹滴]|心疼|担心|师傅|老[师板公婆]|uber|taxi/i
/** What one calls for or orders. */
const thing = /^小白$|[车鸡鸭鱼虾面粥汤烫桶茶菜卖人驾餐堡酒店服员医警客贩费门号苦冤绝板手宅狗猫气心孩丑偷明]$/
const surnames =
  '王李张刘陈杨黄赵吴周徐孙马朱胡郭何林罗郑梁谢宋唐许邓韩冯曹彭曾肖田董潘袁蔡蒋余于杜叶程魏苏吕丁卢姚沈钟姜崔谭陆范汪廖石韦贾夏邹熊孟秦邱侯江尹薛段雷龙黎史陶贺顾龚邵钱戴严莫孔欧'
const surnamed = new RegExp(
  `^(?:[小老阿]\\p{Script=Han}|[${surnames}]\\p{Script=Han}{1,2}|(\\p{Script=Han})\\1)$`,
  'u',
)
const segmenter = new Intl.Segmenter('zh', { granularity: 'word' })

/** No dictionary has it, so it is hardly a thing: 子墨, but not 保安. */
const isUnknownWord = (text: string) => text.length === 2 && [...segmenter.segment(text)].length === 2
const isName = (text: string) => /^[a-z]/i.test(text) || surnamed.test(text) || isUnknownWord(text)

/** What the user says they are called. */
export function ownNameIn(sentence: string): string | undefined {
  const given = [stated, greeted, asked, bySurname].flatMap((one) => one.exec(sentence)?.slice(1) ?? [])
  const clear = given.find((name) => name && !unlikely.test(name))
  if (clear) return clear
  const name = called.exec(sentence)?.[1] ?? nicknamed.exec(sentence)?.[1]
  return name && !unlikely.test(name) && !thing.test(name) && isName(name) ? name : undefined
}
