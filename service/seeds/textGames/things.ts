/** What can be guessed, and asked about, in twenty questions without a model. */
export interface Category {
  id: string
  name: string
  /**
   * Names must be unique within a category, as the traits refer to them by their text.
   */
  things: string[]
  /** `keywords` (separated by spaces) mark a user's question as this one; `of` lists the things it is true of. */
  traits: { question: string; keywords: string; of: string[] }[]
}

/**
 * Only `of` is split here; `keywords` stays one string, which its reader has to split. Names in
 * `of` are separated by exactly one space and must be spelled as in `things`, since no type checks
 * them.
 */
const trait = (question: string, keywords: string, of: string) => ({ question, keywords, of: of.split(' ') })

/**
 * Within a category no two things have the same set of true traits, so the questions can tell all
 * of them apart. Some pairs hang on a single trait: only 看家 separates 狗 from 猫, and only 馅
 * separates 饺子 from 面条. Check this when removing a trait or adding a thing.
 */
export const categories: Category[] = [
  {
    id: 'animal',
    name: '动物',
    things: '猫 狗 兔子 大象 老虎 企鹅 麻雀 金鱼 海豚 蜜蜂'.split(' '),
    traits: [
      trait('它会飞吗？', '飞', '麻雀 蜜蜂'),
      trait('它常待在水里吗？', '水 游 海', '企鹅 金鱼 海豚'),
      trait('它常被当宠物养吗？', '宠物 养 家里', '猫 狗 兔子 金鱼'),
      trait('它比人还大吗？', '大 重', '大象 老虎 海豚'),
      trait('它有四条腿吗？', '四条 四只 四肢', '猫 狗 兔子 大象 老虎'),
      trait('它爱吃肉或鱼吗？', '肉 吃鱼 捕猎', '猫 狗 老虎 企鹅 海豚'),
      trait('它是哺乳动物吗？', '哺乳 胎生', '猫 狗 兔子 大象 老虎 海豚'),
      trait('它是鸟吗？', '鸟 羽毛', '企鹅 麻雀'),
      trait('它会看家吗？', '看家 看门 汪', '狗'),
    ],
  },
  {
    id: 'food',
    name: '食物',
    things: '苹果 西瓜 香蕉 饺子 面条 火锅 蛋糕 冰淇淋 米饭 豆腐'.split(' '),
    traits: [
      trait('它是水果吗？', '水果', '苹果 西瓜 香蕉'),
      trait('它是甜的吗？', '甜', '苹果 西瓜 香蕉 蛋糕 冰淇淋'),
      trait('它一般趁热吃吗？', '热 煮 熟', '饺子 面条 火锅 米饭 豆腐'),
      trait('它是主食吗？', '主食', '饺子 面条 米饭'),
      trait('它用面粉做吗？', '面粉 面食', '饺子 面条 蛋糕'),
      trait('它在夏天最受欢迎吗？', '夏 凉 冷', '西瓜 冰淇淋'),
      trait('它是圆的吗？', '圆', '苹果 西瓜 蛋糕'),
      trait('它有馅吗？', '馅', '饺子'),
      trait('它是白色的吗？', '白', '饺子 面条 米饭 豆腐'),
    ],
  },
  {
    id: 'object',
    name: '日用品',
    things: '手机 雨伞 牙刷 冰箱 台灯 枕头 钥匙 杯子 眼镜 剪刀'.split(' '),
    traits: [
      trait('它要用电吗？', '电', '手机 冰箱 台灯'),
      trait('出门常带着它吗？', '出门 随身 带', '手机 雨伞 钥匙 眼镜'),
      trait('它经常沾水吗？', '水 湿', '雨伞 牙刷 杯子'),
      trait('它常放在卧室吗？', '卧室 床 睡', '台灯 枕头'),
      trait('它主要是金属做的吗？', '金属 铁', '冰箱 钥匙 剪刀'),
      trait('它比书包还大吗？', '大', '冰箱 枕头 雨伞'),
      trait('它和吃喝有关吗？', '吃 喝 厨房', '冰箱 杯子'),
      trait('它是软的吗？', '软', '枕头'),
    ],
  },
]
