// Who the user is, and what she writes and says during the evening.
export const user = { phone: '13712345678', password: 'paper1', nickname: '纸鸢', backupPassword: 'lantern7' }

export const names = { official: '零雨', imported: '阿禾', agent: '林霜', group: '晚饭后', role: '林见鹿' }

export const words = {
  toOfficial: '我把伞落在地铁上了',
  inCall: '今天下班好累啊',
  toAgent: '明早想喝一杯手冲',
  inGroup: '周六去吃铜锅涮肉吧',
  post: '楼下的三花猫又来了',
  toRole: '图书馆几点关门呀',
  agentWish: `一个高冷的御姐，名叫${names.agent}，喜欢咖啡`,
  oldChat: ['阿禾：下班了吗', '我：刚到家', '阿禾：记得吃饭呀', '我：好', '阿禾：周末去爬山吧'].join('\n'),
}
