/*
 * Fills the store with the first activities, draw games and mall goods. Dates are relative:
 * `seedActivities` builds a `day` function from the service clock and hands it to
 * `datedActivities`, which places starts and ends around the day of seeding. The wheel, the grid
 * and the claw machines come without a start and get today's midnight when they are added.
 */
import type { Service } from '../../service.ts'
import { type Activity, activities } from '../../store/activities/activities.ts'
import { mallGoods } from '../../store/activities/mallGoods.ts'
import { clawMachines } from './clawMachines.ts'
import { grid, wheel } from './draws.ts'
import { goods } from './goods.ts'

/** `day(n)` is the midnight n days from today. */
const datedActivities = (day: (offset: number) => number): Activity[] => [
  {
    id: 'good-morning',
    type: 'checkin',
    status: 'published',
    title: '早安打卡',
    description: '每天来道一声早安，领 2 积分，再带走一句今天的问候。',
    cover: 'morning.webp',
    starts_at: day(0),
    reward: 2,
    greetings: [
      '早呀，今天也慢慢来。',
      '窗帘拉开了吗？光在等你。',
      '先喝一杯温水，再去忙吧。',
      '昨天辛苦了，今天是新的一页。',
      '记得吃早饭，这句是认真的。',
      '路上要是看见好看的云，回来讲给我听。',
      '又见到你了，真好。',
    ],
  },
  {
    id: 'share-your-story',
    type: 'task',
    status: 'published',
    title: '晒出你们的日常',
    description: '把你和角色的一段日常发到社交平台，提交链接和数据截图，审核通过后领取积分。',
    cover: 'camera.webp',
    starts_at: day(-3),
    ends_at: day(90),
    reward: 0,
    need_review: true,
    task_config: {
      platforms: [
        { key: 'xiaohongshu', name: '小红书', threshold: 20, metric: '点赞', reward: 100 },
        { key: 'douyin', name: '抖音', threshold: 500, metric: '播放', reward: 100 },
        { key: 'bilibili', name: 'B站', threshold: 300, metric: '播放', reward: 120 },
        { key: 'weibo', name: '微博', threshold: 1000, metric: '阅读', reward: 80 },
      ],
      steps: [
        '挑一段喜欢的对话，做成图文或视频',
        '发布到下面任意一个平台',
        '数据达标后截图，连同链接一起提交',
      ],
      tiers: [
        { key: '播放 5000 以上', reward: 300 },
        { key: '播放 5 万以上', reward: 1000 },
      ],
      rules: ['内容须为本人原创，并保持公开可见', '同一条内容只能提交一次'],
      disclaimer: ['发布前请遮去自己和他人的个人信息'],
      audit_note: ['这是示例活动，由本服务的运营者人工审核', '通过后积分直接到账'],
      contact: ['对结果有疑问，请通过客服页面反馈'],
      daily_limit: 3,
    },
  },
  {
    id: 'first-meeting',
    type: 'holiday',
    status: 'published',
    title: '初见纪念周',
    description: '纪念我们的第一次见面。这一周里，每天和角色聊上 3 句，就能领一份小礼物。',
    cover: 'lantern.webp',
    starts_at: day(0),
    ends_at: day(7),
    chat_goal: 3,
    config: {
      greeting: '很高兴遇见你',
      reward_type: 'credit',
      reward_amount: 20,
      shelf_days: 30,
      claim_limit: 1,
    },
  },
  {
    id: 'one-line-diary',
    type: 'task',
    status: 'published',
    title: '一句话日记',
    description: '写下今天和角色之间最想记住的一句话，每天可领 5 积分。',
    cover: 'diary.webp',
    starts_at: day(7),
    ends_at: day(37),
    reward: 5,
    need_review: false,
    task_config: { daily_limit: 1 },
  },
  {
    id: 'early-birds',
    type: 'holiday',
    status: 'ended',
    title: '尝鲜感谢礼',
    description: '感谢最早来到这里的你。',
    starts_at: day(-21),
    ends_at: day(-7),
    chat_goal: 0,
    config: { reward_type: 'chatcard', reward_amount: 1, shelf_days: 30, claim_limit: 1 },
  },
]

/**
 * Does not look for rows that are already there; that it runs once rests on the claim which
 * `seedFirstStart` makes before calling it.
 */
export function seedActivities({ store, now }: Service) {
  // Read once, so all the dates count from the same day even if midnight passes while the seeds
  // are written.
  const today = new Date(now())
  // The Date constructor carries days over month ends: on 30 March, `day(7)` asks for 37 March and
  // gets 6 April, and negative offsets go back in the same way. Adding blocks of 24 hours would
  // miss local midnight when the clocks change.
  const day = (offset: number) =>
    new Date(today.getFullYear(), today.getMonth(), today.getDate() + offset).getTime()
  for (const activity of datedActivities(day)) store.use(activities).add(activity)
  // Spread into a new object, so the start date does not end up in the shared game constants.
  for (const game of [wheel, grid, ...clawMachines]) store.use(activities).add({ ...game, starts_at: day(0) })
  for (const item of goods) store.use(mallGoods).add(item)
}
