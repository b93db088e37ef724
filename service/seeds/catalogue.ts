// What star coins buy. Ids name the pictures and are kept in chat cards, so they never change.
import type { Dish, Gift, TakeoutShop } from '../../contract/money/coins.ts'

/**
 * The short form for gifts and dishes below. Values are read by position, so their order matters.
 */
type Row = [id: string, emoji: string, name: string, price: number]

/**
 * The picture address follows from the id alone: `rose` gets `/gifts/rose.webp`, so two different
 * gifts must not share an id.
 */
const gift = ([id, emoji, name, price]: Row): Gift => ({ id, emoji, name, price, img: `/gifts/${id}.webp` })
const giftsOf = (...rows: Row[]) => rows.map(gift)

export const gifts = giftsOf(
  ['candy', '🍬', '水果糖', 10],
  ['letter', '💌', '手写信', 20],
  ['rose', '🌹', '玫瑰', 30],
  ['chocolate', '🍫', '巧克力', 50],
  ['plant', '🪴', '小盆栽', 60],
  ['books', '📚', '一摞好书', 80],
  ['bear', '🧸', '小熊玩偶', 120],
  ['scarf', '🧣', '羊毛围巾', 180],
  ['bouquet', '💐', '一束花', 260],
  ['headphones', '🎧', '耳机', 520],
  ['camera', '📷', '胶片相机', 880],
  ['ring', '💍', '星光戒指', 1314],
)

/**
 * Stands outside `gifts`, so code that wants every gift has to add it, as the picture list does.
 */
export const birthdayGift = gift(['birthday_cake', '🎂', '生日蛋糕', 99])

/**
 * Kept as a row because `giftsOf` takes rows; each festival that names it builds its own equal
 * gift.
 */
const lantern: Row = ['lantern', '🏮', '花灯', 66]
const fireworks: Row = ['fireworks', '🎆', '一场烟花', 188]
/**
 * 情人节 and 七夕 hold this same array, so a change made in place for one shows in the other.
 */
const loveGifts = giftsOf(['heart_box', '💝', '心意礼盒', 131], ['star', '🌟', '一颗星星', 520])

/** By the festival's name. */
export const festivalGifts: Record<string, Gift[]> = {
  元旦: giftsOf(['confetti', '🎊', '新年彩球', 36], fireworks),
  春节: giftsOf(['dumpling', '🥟', '团圆饺子', 38], lantern, fireworks),
  元宵节: giftsOf(lantern, fireworks),
  情人节: loveGifts,
  七夕: loveGifts,
  中秋节: giftsOf(['mooncake', '🥮', '月饼', 48], lantern),
  圣诞节: giftsOf(['apple', '🍎', '平安果', 24], ['fir', '🎄', '圣诞树', 125]),
}

/** Offered between the festivals; spring first. */
export const seasons = [
  { name: '春日', gifts: giftsOf(['blossom', '🌸', '一枝樱花', 28], ['kite', '🪁', '风筝', 68]) },
  { name: '夏日', gifts: giftsOf(['watermelon', '🍉', '冰西瓜', 28], ['wind_chime', '🎐', '风铃', 68]) },
  { name: '秋日', gifts: giftsOf(['chestnut', '🌰', '糖炒栗子', 28], ['maple', '🍁', '枫叶书签', 68]) },
  { name: '冬日', gifts: giftsOf(['sweet_potato', '🍠', '烤红薯', 28], ['gloves', '🧤', '毛线手套', 68]) },
]

/**
 * Written into the delivery notes of the shops as the module loads.
 */
export const DELIVERY_MINUTES = 20

/**
 * Each shop is written together with its dishes, and `shops` and `dishes` are both derived from
 * here, so a dish cannot point to a shop that does not exist. Dish ids must differ across all
 * menus, because their picture addresses do not name the shop.
 */
const menus: { shop: Pick<TakeoutShop, 'id' | 'emoji' | 'name' | 'desc'>; dishes: Row[] }[] = [
  {
    shop: { id: 'noodles', emoji: '🍜', name: '巷口面馆', desc: '汤是一早就熬上的' },
    dishes: [
      ['beef_noodles', '🍜', '红烧牛肉面', 32],
      ['dumplings', '🥟', '鲜肉水饺', 24],
      ['hotpot', '🍲', '番茄小锅', 38],
      ['oden', '🍢', '关东煮', 16],
      ['fried_egg', '🍳', '溏心煎蛋', 6],
    ],
  },
  {
    shop: { id: 'canteen', emoji: '🍱', name: '晚灯食堂', desc: '再晚也有一口热饭' },
    dishes: [
      ['bento', '🍱', '照烧鸡便当', 36],
      ['curry', '🍛', '咖喱饭', 30],
      ['sushi', '🍣', '三文鱼寿司', 48],
      ['shrimp', '🍤', '炸虾', 26],
      ['salad', '🥗', '时蔬沙拉', 22],
    ],
  },
  {
    shop: { id: 'sweets', emoji: '🧋', name: '半糖茶点', desc: '下午三点的一点甜' },
    dishes: [
      ['milk_tea', '🧋', '珍珠奶茶', 18],
      ['latte', '☕', '热拿铁', 22],
      ['shortcake', '🍰', '草莓蛋糕', 28],
      ['pudding', '🍮', '焦糖布丁', 14],
      ['croissant', '🥐', '黄油可颂', 12],
    ],
  },
]

/**
 * The `shop_` prefix keeps shop pictures apart from dish pictures in the same folder.
 */
export const shops: TakeoutShop[] = menus.map(({ shop }) => ({
  ...shop,
  icon: `/takeout/shop_${shop.id}.webp`,
  delivery_note: `约 ${DELIVERY_MINUTES} 分钟送达`,
  mode: 'takeout',
}))

/**
 * Flattens the menus in their order and notes on each dish where it came from: `latte` gets the
 * `shop_id` `sweets` and the picture `/takeout/latte.webp`.
 */
export const dishes: Dish[] = menus.flatMap(({ shop, dishes }) =>
  dishes.map(([id, emoji, name, price]) => ({
    id,
    emoji,
    name,
    price,
    shop_id: shop.id,
    img: `/takeout/${id}.webp`,
  })),
)
