/*
 * Derives a persona from a description with patterns and fixed texts alone. Words in the
 * description choose the gender and temperament, and these in turn supply looks, tags, habit and
 * flaw. The name and identity are cut out of the description where possible.
 */
import { pick, seededRandom } from '../../random.ts'

const people = {
  female: { names: ['沈知意', '温以宁', '叶清禾', '许南枝'], looks: '黑色长发，眉眼干净，常穿浅色衬衫。' },
  male: { names: ['陆时安', '周既白', '谢临川', '江予舟'], looks: '黑色短发，个子很高，常穿深色外套。' },
  other: { names: ['南星', '白榆', '青野', '望舒'], looks: '齐耳短发，眼睛很亮，常穿宽松的毛衣。' },
}

/**
 * The first entry that matches wins, so a description with both 高冷 and 可爱 becomes the cool one.
 * When none matches, the gentle temperament below is used.
 */
const temperaments = [
  {
    words: /高冷|冷淡|冷漠|寡言|御姐/,
    tags: ['高冷', '外冷内热'],
    habit: '话少，句子短，关心人的方式是记住细节',
    flaw: '不擅长说软话',
  },
  {
    words: /活泼|开朗|元气|阳光|热情|可爱/,
    tags: ['开朗', '热情'],
    habit: '话多，爱用感叹号，什么小事都想分享',
    flaw: '藏不住心事',
  },
  {
    words: /傲娇|毒舌|腹黑|嘴硬/,
    tags: ['毒舌', '嘴硬心软'],
    habit: '先损一句，再把事情替你办好',
    flaw: '被看穿时会慌',
  },
  {
    words: /沉稳|成熟|理性|严肃|稳重/,
    tags: ['沉稳', '可靠'],
    habit: '先听完，再给一个能马上做的建议',
    flaw: '习惯一个人扛',
  },
]
const gentle = {
  tags: ['温柔', '细心'],
  habit: '说话轻，不着急，总会问一句你今天过得怎么样',
  flaw: '不太会拒绝别人',
}

function genderIn(description: string) {
  // Female words are tested first: a text that mentions both 姐 and 弟 gives female.
  if (/女|姐|妹|她|姑娘|公主/.test(description)) return 'female'
  return /男|哥|弟|叔|他|少年|先生|公子/.test(description) ? 'male' : 'other'
}

/** A plain first draft from the words of the description, for when no model is configured. */
export function draftPersona(description: string) {
  const gender = genderIn(description)
  const { tags, habit, flaw } = temperaments.find(({ words }) => words.test(description)) ?? gentle
  // The lazy group stops at 的, at a character that is no letter, or at the end: "名叫林霜，喜欢咖啡" gives
  // 林霜. Without such a name, one is picked with the description as the seed.
  const name =
    /(?:名叫|叫做|名字是|叫)([\p{L}]{2,4}?)(?=的|\P{L}|$)/u.exec(description)?.[1] ??
    pick(people[gender].names, seededRandom(description))
  // Only the first clause counts, less its measure word: "一个高冷的御姐，名叫林霜" gives 高冷的御姐.
  const identity =
    description
      .split(/[，,。；;\n]/)[0]
      ?.replace(/^一[个位名]/, '')
      .trim() || '新认识的朋友'
  const likes = /喜欢([^，,。；;\n]{1,30})/.exec(description)?.[1]
  return {
    name,
    gender,
    identity,
    setting: `你是${name}：${description}\n• 性格特点：${tags.join('，')}\n• 行为习惯：${habit}\n• 弱点/缺点：${flaw}`,
    backstory: `${name}是${identity}${likes ? `，闲下来的时间大多给了${likes}` : ''}。你们因为一件小事认识，后来渐渐成了常常说话的人。`,
    appearance: people[gender].looks,
    tags,
  }
}
