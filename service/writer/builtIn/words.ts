/** Words that conversations are full of, by kind. Longer ones stand before those they contain. */

export const people =
  '组员|组长|店长|客人|顾客|新人|实习生|徒弟|前男友|前女友|男朋友|女朋友|男友|女友|对象|前任|老公|老婆子|老头子|老婆|媳妇|丈夫|妻子|老伴|爸爸妈妈|爸妈|父母|爸爸|妈妈|老爸|老妈|我爸|我妈|家里人|家人|爷爷奶奶|外公外婆|爷爷|奶奶|外公|外婆|姥姥|姥爷|婆婆|岳母|岳父|哥哥|姐姐|弟弟|妹妹|我哥|我姐|我弟|我妹|表哥|表姐|表弟|表妹|儿媳妇?|儿子|女儿|闺女|孙子|孙女|外孙女?|孩子们?|侄子|侄女|班主任|辅导员|老师|导师|教授|校长|班长|同桌|同学|室友|舍友|学长|学姐|学弟|学妹|老板|领导|上司|经理|主管|组长|同事|客户|甲方|邻居|房东|物业|闺蜜|兄弟|哥们|老朋友|老同事|老同学|朋友|亲戚|医生'

/**
 * This is regular expression source, not a plain list: 科目[一二三四] is pattern syntax, so it has to be
 * compiled rather than split and compared as text. At a given position the first alternative that
 * fits wins, so 期中考试 stands before 期中; the other way round it would be read as 期中.
 */
export const occasions =
  '上台|发言|展示|期中考试|期末考试|期中|期末|月考|模考|高考|中考|考研|四级|六级|雅思|托福|驾照|科目[一二三四]|考试|测验|小测|笔试|面试|答辩|汇报|演讲|路演|述职|比赛|运动会|演出|体检|手术|检查|复查|约会|相亲|婚礼|同学会|家长会|聚会|搬家|开学|军训|年会|会议'

/**
 * Put this in a group when joining it to other pattern text, or the neighbours attach to 火锅 and 面
 * alone. 面 comes last because it also begins 面条 and 面包, which it would otherwise cut to one
 * character. Optional endings, as in 羊肉串?, take the longer form when it is there.
 */
export const dishes =
  '火锅|烧烤|烤肉|麻辣烫|麻辣香锅|冒菜|串串|米线|螺蛳粉|酸辣粉|牛肉面|拉面|泡面|方便面|炸酱面|热干面|汤面|面条|凉皮|炒饭|盖浇饭|盖饭|咖喱饭?|寿司|披萨|汉堡|炸鸡|薯条|肯德基|麦当劳|饺子|馄饨|肉包子?|菜包子?|包子|沙拉|馒头|粥|汤圆|粽子|月饼|蛋糕|面包|可颂|吐司|饼干|巧克力|冰淇淋|雪糕|奶茶|咖啡|豆浆|牛奶|可乐|啤酒|白酒|红酒|西瓜|草莓|苹果|橘子|橙子|葡萄|芒果|榴莲|红烧肉|排骨|鸡翅|鸡腿|小龙虾|螃蟹|虾|鱼|牛排|羊肉串?|番茄炒蛋|西红柿炒鸡蛋|土豆丝|土豆|豆腐|煎饼|手抓饼|油条|烧饼|辣条|薯片|零食|水果|外卖|食堂|夜宵|面'

/**
 * Separate from the list of the same name in facts.ts. That one has lookaheads that rule out words
 * such as 狗粮, while here 狗 matches inside them too. An animal added to one list is not known to
 * the other.
 */
export const pets = '猫咪|小猫|橘猫|猫|狗狗|小狗|狗|兔子|仓鼠|鹦鹉|乌龟|金鱼|八哥|鸟'

/** What fills somebody's free hours. */
export const pastimes =
  '下棋|下下棋|钓鱼|种花|养花|浇花|种菜|太极|书法|练字|毛笔字|养鸟|听戏|唱戏|广场舞|跳舞|二胡|麻将|打牌|画画|弹琴|钢琴|吉他|拍照|摄影|织毛衣|拼图|乐高|唱歌'

/** English and signs that say the same as a few words; only for messages that hold nothing else. */
export const inOtherWords: [words: RegExp, meaning: string][] = [
  [/speak (english|chinese)/i, '你会说英语吗'],
  [/are you (an? )?(real|ai|bot|robot|human|machine)/i, '你是AI吗'],
  [/what('s| is) your name|who are you/i, '你是谁'],
  [/how are you|how('s| is) it going|how('s| are) (you|your)/i, '你今天怎么样？'],
  [/what('re| are) you (doing|up to)|what('s| is) up|\bwyd\b|\bsup\b/i, '你在干嘛？'],
  [/where (are|do) you/i, '你在哪？'],
  [/how old/i, '你多大？'],
  [/do you (love|like) me/i, '你喜欢我吗？'],
  [/(favou?rite|like to eat)/i, '你喜欢吃什么？'],
  [/(love|like) (you|u)\b|\bily\b/i, '我喜欢你'],
  [/miss (you|u)\b/i, '想你了'],
  [/tell me a joke|joke/i, '讲个笑话'],
  [/tell me a story|story/i, '讲个故事'],
  [/good ?night|\bgn\b/i, '晚安'],
  [/good ?morning/i, '早'],
  [/\b(bye|see (you|ya))\b/i, '拜拜'],
  [/\b(thanks?|thx|ty)\b/i, '谢谢'],
  [/\bsorry\b/i, '对不起'],
  [/\b(so|very|really|i'?m|i am|feel(ing)?)\b.*\b(tired|exhausted)\b/i, '我好累'],
  [/\b(sad|depressed|upset|crying)\b/i, '我好难过'],
  [/\b(lonely|alone)\b/i, '我好孤独'],
  [/\b(happy|excited|awesome|great news)\b/i, '我好开心'],
  [/\b(bored|boring)\b/i, '好无聊'],
  [/\b(hungry|starving)\b/i, '饿了'],
  [/\b(sleepy)\b/i, '困了'],
  [/\b(lol|lmao|haha+|hehe)\b/i, '哈哈哈'],
  [/^(hi|hello|hey|yo|hiya)\b/i, '你好'],
  [/^(yes|yeah|yep|ok(ay)?|sure|cool|nice|k)[.! ]*$/i, '好'],
  [/^(no|nope|nah)[.! ]*$/i, '不'],
  [/😂|🤣|😆|😹|😄|😁|😜/u, '哈哈哈'],
  [/😭|😢|🥺|😿|☹|🙁|😞|😔/u, '唉'],
  [/❤|💕|💗|💖|💓|🧡|💛|💚|💙|💜|🖤|🤍|😍|🥰|😘|😚|🫶/u, '比心'],
  [/👍|👌|🆗|✅|💪|🤝/u, '好'],
  [/👎|❌/u, '不'],
  [/😡|🤬|😠|💢/u, '气死了'],
  [/😴|💤|🥱/u, '困了'],
  [/🎉|🥳|🎊/u, '太好了'],
  [/👋/u, '你好'],
  [/🙄|😒|😑|😐|😶|🤐/u, '嗯'],
  [/🤔|❓|❔/u, '？'],
  [/🌹|💐|🌸|🎁/u, '送你一朵花'],
]
