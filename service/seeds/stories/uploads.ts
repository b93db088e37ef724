/*
 * Fills the story plaza with four uploads that belong to no account, one of each kind. The entries
 * are plain data, and one function hands them to the upload store in the order of the list. It
 * doesn't look for earlier ones, so each run adds all four again.
 */
import type { Service } from '../../service.ts'
import { storyUploads, type UploadDetails } from '../../store/stories/storyUploads.ts'

/**
 * `ambient_seed` is left out of the type because the loop below supplies it for all entries alike.
 * `content` is the opening text itself, with a blank line between paragraphs, while `flow` sums up
 * the story in three steps.
 */
const firstUploads: (Omit<UploadDetails, 'ambient_seed'> & { content: string })[] = [
  {
    kind: 'original',
    title: '红豆沙还温着',
    tagline: '每晚打烊前，都有人订一碗没人来取的红豆沙。',
    intro: '你替住院的外婆看店，发现账本上有一笔记了十一年的订单。今晚，订单的主人第一次打来了电话。',
    flow: ['翻开外婆的账本', '接起那通电话', '把红豆沙送到该去的地方'],
    cast: ['外婆', '周先生', '小禾'],
    tags: ['温情', '老店', '旧约'],
    ambient_scene: 'town',
    bundledCover: '/assets/redbean.webp',
    content:
      '外婆住院的第三天，你替她看店。打烊前，隔壁的小禾探进头来：“别忘了留一碗红豆沙，温着。”\n\n账本上每天都有这一碗，记了十一年，钱按月寄来，却从没有人来取。\n\n九点五十，柜台上的老电话响了。那头的周先生沉默很久，问：“她今天，怎么没在？”',
  },
  {
    kind: 'fanfic',
    title: '隔桌的人',
    tagline: '那本书里夹着的纸条，今天换了笔迹。',
    intro: '图书馆靠窗的长桌上，两个人用同一本书传了一学期纸条。闭馆前十分钟，其中一个决定抬头。',
    flow: ['读完最后一张纸条', '认出新的笔迹', '在闭馆前开口'],
    cast: ['林夏', '管理员'],
    tags: ['同人', '校园', '纸条'],
    ambient_scene: 'calm',
    bundledCover: '/assets/half_table.webp',
    content:
      '林夏照旧抽出那本没人借的《海塘志》，翻到第九十七页。纸条还在，字却不是原来的字。\n\n“他让我替他写：明天起不来了。”\n\n管理员开始一排一排地关灯。林夏抬起头，隔桌那个位置上坐着一个陌生人，正把笔帽慢慢扣上。',
  },
  {
    kind: 'god',
    title: '守夜的三个人',
    tagline: '灯灭过一次，再亮时，桌上的遗嘱少了一页。',
    intro: '老船主的灵前只剩三个人。每个人都说自己没有离开过椅子，每个人的鞋底都是湿的。',
    flow: ['听三个人各说一遍', '钻进最紧张的那一个', '找回少掉的那一页'],
    cast: ['大姐', '账房', '阿海'],
    tags: ['悬疑', '遗嘱', '雨夜'],
    ambient_scene: 'suspense',
    bundledCover: '/assets/eldritch.webp',
    content:
      '后半夜，海风把灵堂的灯吹灭了一次。再点亮时，压在香炉下的遗嘱少了最后一页。\n\n大姐在折纸钱，账房在擦眼镜，阿海盯着门外。三个人都说自己没动过，三双鞋底却都是湿的。',
  },
  {
    kind: 'ensemble',
    title: '停电的那一晚',
    tagline: '整栋楼只剩一根蜡烛，于是大家都下了楼。',
    intro: '台风夜停电，住了多年也没说过话的五户人挤进门厅。蜡烛只够烧两个钟头，而顶楼的老人一直没有下来。',
    flow: ['在门厅里认一遍邻居', '凑齐上楼要用的东西', '敲开顶楼的门'],
    cast: ['吴婶', '小唐', '许医生', '豆豆', '老秦'],
    tags: ['群像', '邻里', '台风'],
    ambient_scene: 'town',
    bundledCover: '/assets/block.webp',
    content:
      '八点一刻，整条街黑了。吴婶端着楼里唯一的蜡烛坐到门厅，小唐抱着没电的电脑跟下来，许医生刚下夜班，豆豆在数人头。\n\n“少一个。”豆豆说，“顶楼的老秦爷爷没下来。”',
  },
]

/** One story on each shelf of the plaza. */
export function seedStoryUploads({ store, now }: Service) {
  // The rest pattern takes `content` out of the details, since the store wants it as an argument
  // of its own. The null stands where an account would be.
  for (const { content, ...details } of firstUploads)
    store.use(storyUploads).add(null, { ...details, ambient_seed: '' }, content, now())
}
