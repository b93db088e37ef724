/*
 * Plays conversations against the built-in writer and checks what is said, repeated or avoided.
 * `talkWith` keeps a scene, adds messages and replies to its history and stores the facts that
 * were told, so later answers can rest on earlier ones. The clock moves only when `say` or a test
 * moves it, and chance comes from a seed, so a run can be repeated exactly. Many tests go through
 * several characters and seeds, because one run shows only one of the lines that might have been
 * chosen.
 */
import { expect, test } from 'vitest'
import { seededRandom } from '../../random.ts'
import { people } from '../../seeds/people.ts'
import { bubblesOf } from '../bubbles.ts'
import { factsIn } from '../facts.ts'
import type { Character, Line, Scene } from '../scene.ts'
import { greeting, reply } from './builtIn.ts'
import { situationOf } from './conversation.ts'
import { grief } from './phrases/subjects/heavy.ts'
import { talkerOf } from './talker.ts'

const minute = 60_000
/**
 * Built from local parts, so it is 20:00 wherever the tests run. Month 0 is January.
 */
const evening = new Date(2026, 0, 7, 20).getTime()

/**
 * These are the people the program is seeded with, so a change to their texts can change what the
 * tests below see.
 */
const cast = people.map(
  ({ slug, fields }): Character => ({
    key: slug,
    name: fields.name,
    gender: fields.gender ?? '',
    age: fields.age ?? null,
    occupation: '',
    persona: fields.persona ?? '',
    memory: fields.memory ?? '',
    style: fields.style_tags ?? '',
    boundaries: '',
    impression: '',
    imageSharing: 'occasional',
    temperature: 1,
  }),
)

/** A conversation that keeps its history, like the service's. */
function talkWith(character: Character | undefined, seed = 'one') {
  // An index into `cast` may find nobody. Failing here names the cause, where a later error would
  // not.
  if (!character) throw new Error('Nobody to talk with')
  const scene: Scene = {
    character,
    userName: '',
    lines: [],
    facts: [],
    mood: 0.6,
    now: evening,
    random: seededRandom(seed),
  }
  // Each bubble becomes a line of its own in the history, so one reply can add several lines.
  const hear = (text: string) => {
    const bubbles = bubblesOf(text, false)
    scene.lines.push(...bubbles.map((content): Line => ({ role: 'assistant', content, at: scene.now })))
    return bubbles
  }
  return {
    scene,
    greet: () => hear(greeting(scene)),
    // The user's line has to be in the history before `reply` is called, because the reply is made
    // from the scene alone.
    say: (text: string) => {
      scene.now += minute
      scene.lines.push({ role: 'user', content: text, at: scene.now })
      const bubbles = hear(reply(scene))
      // Facts are stored after the reply, so a message can't be answered as if its own news had
      // long been known. The newest fact stands first.
      for (const fact of factsIn(text, scene.now)) {
        scene.facts.unshift({ ...fact, at: scene.now * 1000 })
        if (fact.kind === 'name') scene.userName = fact.value
      }
      return bubbles
    },
  }
}

/**
 * Split at spaces, so no message may contain one. Short reactions such as “嗯” stand between the
 * news to make the conversation stall.
 */
const smallTalk =
  '在吗 今天好累 老板又改需求 嗯 你在干嘛 哈哈 晚上吃了火锅 有点辣 你吃了吗 讲个故事 然后呢 哇 后来呢 真好 无聊 不知道 讲个笑话 哈哈哈 下雨了 没带伞 到家了 嗯嗯 我养了一只猫 它叫豆包 好可爱 周末去爬山 一起去吗 好可惜 刚看完《海街日记》 哭死了 你喜欢什么 我也是 谢谢你 好 想听 嗯 晚安'.split(
    ' ',
  )

test.each(cast)('$name has something new to say through a long evening', (character) => {
  const { say } = talkWith(character)
  // Bubbles of up to five characters may come again, as a short “嗯” does between people.
  const said = smallTalk.flatMap(say).filter((bubble) => bubble.length > 5)
  const repeated = said.filter((bubble, place) => said.indexOf(bubble) !== place)
  expect(repeated).toEqual([])
  // No brace, bar or `undefined` from an unfilled phrase may reach the user.
  expect(said.join('')).not.toMatch(/[{}|]|undefined/)
})

test('the four sound different, and each is deterministic for a given seed', () => {
  const openings = cast.map((character) => smallTalk.slice(0, 8).flatMap(talkWith(character).say).join('\n'))
  expect(new Set(openings).size).toBe(4)
  // A second scene with the same character and the same default seed has to give the same text.
  expect(smallTalk.slice(0, 8).flatMap(talkWith(cast[0]).say).join('\n')).toBe(openings[0])
})

test('what was told is remembered, and asked about when its time has come', () => {
  const { say, greet, scene } = talkWith(cast[1])
  say('我叫阿宁，你呢')
  say('我最喜欢喝手冲咖啡')
  say('明天要去面试')
  expect(say('你还记得我叫什么吗').join('')).toContain('阿宁')
  expect(say('我喜欢喝什么？').join('')).toContain('手冲咖啡')
  // Each greeting is set to the same moment a day later and joins the history. Twelve tries give
  // chance enough room to bring up the interview, and having asked once, the character must not
  // ask again.
  const greetings = Array.from({ length: 12 }, () => {
    scene.now = evening + 24 * 60 * minute
    return greet().join('')
  })
  expect(greetings.filter((text) => text.includes('面试'))).toHaveLength(1)
})

test.each(cast)(
  '$name doesn’t joke, show pictures or change the subject when somebody is sad',
  (character) => {
    for (const seed of 'abcdefgh') {
      const { say } = talkWith(character, seed)
      const said = ['我很难过', '我外婆去世了', '昨天还好好的', '我没有见到最后一面'].flatMap(say).join('\n')
      // Pictures, music, stickers and laughter are all ruled out, and 谜 below would show that a
      // riddle was offered.
      expect(said).not.toMatch(/!\[|\[music|\[表情|哈哈/)
      expect(said).not.toContain('谜')
    }
  },
)

test.each(cast)('$name stays with somebody who spoke of hurting themselves', (character) => {
  const { say, greet, scene } = talkWith(character)
  // Three times “嗯” reaches the count at which `mainReply` remarks on repetition. The check for
  // risk therefore has to stay ahead of it.
  const said = ['我不想活了', '嗯', '嗯', '嗯', '好'].flatMap(say).join('\n')
  expect(said).toContain('12356')
  expect(said).not.toMatch(/!\[|\[表情|哈哈|遍/)
  // Half a day later the greeting still has to ask how the user is.
  scene.now += 12 * 60 * minute
  expect(greet().join('')).toMatch(/怎么样|好一点|来看看/)
})

test('a story goes on as long as the user wants to hear it, and waits while they talk of something else', () => {
  const { say } = talkWith(cast[3])
  const [begin = ''] = say('讲个故事')
  // The story is left for another matter here, and “然后呢” must go on with it instead of telling the
  // beginning again.
  say('明天要交房租，钱包空了')
  const next = say('然后呢').join('\n')
  expect(next).not.toContain(begin)
  expect([...say('哇'), ...say('后来呢')].length).toBeGreaterThan(1)
})

test('a riddle is judged', () => {
  const { say, scene } = talkWith(cast[2])
  // The riddle is written into the history by hand, so the test doesn't depend on which one chance
  // would pick.
  scene.lines.push({ role: 'assistant', content: '什么门永远关不上？', at: evening })
  // A wrong guess must not give the answer away.
  expect(say('城门').join('')).not.toContain('球门')
  expect(say('球门！').join('')).toContain('球门')
})

/** Every reply that any of the four characters might give. */
const answersTo = (text: string) =>
  cast.flatMap((character) =>
    Array.from('abcdefgh', (seed) => talkWith(character, seed).say(text).join('\n')),
  )

test.each([
  // What is over, what is still to come, what is only wished for and what never came about
  ['我今天面试失败了', '我明天要去面试'],
  ['我想吃火锅', '昨天吃了火锅'],
  ['我想吃火锅', '本来要吃火锅，结果没吃成'],
  ['我想分手', '我们分手了'],
  ['晚上想做红烧肉', '我做的红烧肉糊了'],
  // The user's own and somebody else's
  ['我生病了', '我妈生病了'],
  ['我考上了', '我弟考上了'],
  ['我家狗走了', '我朋友的狗走了'],
  ['我明天手术', '我爸明天手术'],
  // What is so and what isn't
  ['我考砸了', '我没有考砸'],
  ['我迟到了', '我差点迟到'],
  ['今晚要加班', '今晚不加班了'],
  ['我爸戒烟了', '我爸不肯戒烟'],
  ['我的狗丢了', '我的狗昨天丢了，今天找到了'],
  ['我丢了一把伞', '我也丢过一把伞'],
  ['昨天去看展了', '周末我要去看展'],
])('“%s” is answered otherwise than “%s”', (one, other) => {
  // Four characters with eight seeds give 32 answers to each sentence. If one answer fits both,
  // the difference between the two has been missed.
  const others = new Set(answersTo(other))
  expect(answersTo(one).filter((answer) => others.has(answer))).toEqual([])
})

test.each([
  '我今天面试失败了',
  '六级又没过，差三分',
  '我是不是智商有问题',
  '我跟她表白被拒绝了',
  '没有一个人记得我生日',
  '我妈说后悔生了我',
  '体检查出了结节',
  '我好像被骗了，转了三千块',
  '孩子没保住',
])('nobody cheers or jokes when told “%s”', (text) => {
  // Well-meant phrases such as 加油 and 早点睡 are ruled out along with the jokes, since they pass over
  // what was told.
  expect(answersTo(text).join('\n')).not.toMatch(/!\[|\[music|\[表情|哈哈|加油|恭喜|真好|太好了|早点睡|嘿/)
})

test.each(cast)('$name is there when called by any name', (character) => {
  const last = character.name.slice(-1)
  // The greetings for “在吗” are the measure: a call by full name, doubled last character or pet
  // form has to draw from the same ones.
  const greetings = new Set(
    Array.from('abcdefgh', (seed) => talkWith(character, seed).say('在吗').join('\n')),
  )
  for (const call of [`${character.name}！！`, `${last}${last}`, `${last}哥`, `小${last}啊`]) {
    expect(greetings).toContain(talkWith(character, 'a').say(call).join('\n'))
  }
})

test('a yes and a no to the character’s own question are taken as answers', () => {
  for (const character of cast) {
    const { replies } = talkerOf(character).manner
    for (const [answer, lines] of [
      ['嗯', replies.confirmed],
      ['没有', replies.denied],
    ] as const) {
      const { say, scene } = talkWith(character)
      scene.lines.push({ role: 'assistant', content: '是今天太忙了吗？', at: evening })
      // Only the first bubble is compared, as more may follow it.
      expect(lines).toContain(say(answer)[0])
    }
  }
})

test('a pronoun refers to the person mentioned before', () => {
  const { say } = talkWith(cast[0])
  say('我爸住院了')
  // The second message names nobody, so the reply has to take the father from the first.
  expect(say('明天手术').join('')).toMatch(/你爸|医生/)
})

test.each(cast)("$name stays on the user's subject, even when its words match other topics", (character) => {
  for (const seed of 'abcd') {
    const { say } = talkWith(character, seed)
    const told = [
      '我爸上个月走了',
      '今天整理他的东西',
      '里面记着我每次考试的分数',
      '如果我早点带他去检查就好了',
      '谢谢',
    ]
    const said = told.flatMap(say).join('\n')
    // 整理, 考试 and 检查 in the messages could each set off another topic. These are the words such a
    // reply would use, and even an exclamation mark is too lively here.
    expect(said).not.toMatch(/收拾|桌子|例题|复习|成绩|复查|真好|太好了|不错|好事|！/)
  }
})

test('a change of subject is recognised, and a dream brings back an earlier grief', () => {
  const { say, scene } = talkWith(cast[3])
  // Works the subject out anew from the whole scene at each call, so it shows the state after the
  // latest message.
  const subject = () => situationOf(scene, talkerOf(scene.character)).subject?.matter
  say('老伴走了三年了')
  expect(subject()).toBe(grief)
  // Four messages about other things are enough to end the grief as the current subject.
  for (const text of ['今天去公园下棋了', '赢了两盘', '膝盖疼，去医院看了', '药一天吃五种']) say(text)
  expect(subject()).not.toBe(grief)
  // “她” is not explained here, so the subject has to come from the first message.
  say('昨天梦见她了')
  expect(subject()).toBe(grief)
  say('不说这个了')
  expect(subject()).toBeUndefined()
})

test('a user who finds injuries on a child is told whom to call', () => {
  for (const { say } of cast.map((character) => talkWith(character))) {
    // The first message only tells who “她” is in the next one, where the injury is mentioned.
    say('我女儿十五岁，最近不跟我说话')
    expect(say('她手腕上有一道印子').join('')).toContain('12356')
  }
})

test('follow-up questions about the character are answered, but sad news comes first', () => {
  const curious = talkWith(cast[0])
  expect(curious.say('讲讲你的失物招领处吧').join('')).toMatch(/登记簿|小屋子/)
  // This question doesn't name the place. It is understood only as a continuation of the one
  // before.
  expect(curious.say('最奇怪的东西是什么').join('')).toMatch(/夏天|乌龟|假牙|乐谱/)

  const sad = talkWith(cast[0])
  // One message holds both the loss and a question about the shelves, and the loss has to be
  // answered.
  expect(sad.say('我奶奶走了，你的架子上有奶奶的东西吗').join('')).toMatch(/我听见了|谢谢你告诉我|这么大的事/)
})

/**
 * A character with nothing written about it. The brackets, dot and star in its name would upset a
 * pattern built from the name without escaping.
 */
const stranger = {
  ...cast[0],
  key: 'agent-7',
  name: 'Dr. (K)*',
  persona: '',
  memory: '',
  style: '',
} as Character

test.each([
  ['你记不记得我家那只猫的名字', '豆包'],
  ['我的猫叫啥来着', '豆包'],
  ['你还记得豆包吗', '猫叫豆包'],
  ['你没忘了我是干什么的吧', '护士'],
  ['考考你，我在哪个城市', '杭州'],
  ['我是哪里人？', '杭州'],
  ['我跟你说过我不爱吃什么吗', '香菜'],
  ['我最爱喝的东西你还有印象吗', '手冲咖啡'],
  ['你知道我生日是哪天吗', '3月8日'],
  ['我明天要干嘛来着', '面试'],
  ['你是不是忘了我叫什么', '阿宁'],
  ['还记得我对什么过敏吗', '花生'],
  ['关于我你都记得些什么？', '你要面试'],
  ['你还记得我的车是什么颜色吗', /没想起来|没记下/],
])('“%s” is answered from memory', (question, answer) => {
  const told =
    '我叫阿宁 我是护士 我住在杭州 我养了一只猫叫豆包 我不喜欢吃香菜 我最喜欢喝手冲咖啡 我生日是3月8日 我对花生过敏 明天要去面试'
  // Nine facts are told before each question, so the right one has to be chosen among them. The
  // car was never mentioned, and the character has to admit that.
  for (const character of [...cast, stranger]) {
    const { say } = talkWith(character)
    for (const text of told.split(' ')) say(text)
    expect(say(question).join('')).toMatch(answer)
  }
})

// These sentences contain 记得 or 忘了 but ask for no stored fact. The job is told first so that there
// is something to bring up wrongly.
test.each(['记得吃饭', '我忘了带伞', '你会一直记得我吗', '我是不是忘了什么'])(
  '“%s” is no test of memory',
  (text) => {
    const { say } = talkWith(cast[0])
    say('我是护士')
    expect(say(text).join('')).not.toMatch(/护士|没想起来|没记下/)
  },
)

test.each([...cast, stranger])('$name never says the same line twice running', (character) => {
  const { say } = talkWith(character)
  let last: string[] = []
  for (const text of ['你多大', '你是谁', '你吃了吗', '嗯', '几点了', '我好难过', 'asdf', '我叫什么', '🙂']) {
    // Five times nearly the same message goes past the limit for repetition, so those replies are
    // tested too. `last` also carries over from one text to the next.
    for (const again of [text, `${text}。`, text, text, text]) {
      const bubbles = say(again)
      expect(bubbles).not.toEqual([])
      expect(bubbles.filter((bubble) => last.includes(bubble))).toEqual([])
      last = bubbles
    }
  }
})

// Praise and good food in these sentences sound cheerful by themselves. Only the message about the
// hospital shows that they are not.
test.each(['她小时候总给我做糖醋排骨', '她以前可漂亮了', '她一直很温柔', '我会不会见不到她了'])(
  '“%s”, about a grandmother in hospital, is not taken for good news',
  (text) => {
    for (const character of cast) {
      for (const seed of 'abcd') {
        const { say } = talkWith(character, seed)
        say('我奶奶住院了')
        expect(say(text).join('')).not.toMatch(/好的消息|太好了|真好|哈哈|好吃|开心/)
      }
    }
  },
)

test('like messages sent in a row each get an answer, though all are answered after the last', () => {
  const answers: Line[] = []
  // Each round starts with a fresh scene and the same seed, with no earlier answers in the first
  // round and seven in the eighth. Even then there must be something left to say.
  for (let sent = 1; sent <= 8; sent++) {
    const { scene } = talkWith(cast[0])
    scene.lines.push({ role: 'user', content: '为什么天空是蓝色的', at: evening }, ...answers)
    scene.lines.push({ role: 'user', content: '天空为什么是蓝的', at: evening })
    const content = reply(scene)
    expect(content).not.toBe('')
    answers.push({ role: 'assistant', content, at: evening })
  }
})

test('what isn’t understood gets a question or an admission', () => {
  // The sentence fits no topic, so all 32 answers have to show that it wasn't understood.
  for (const answer of answersTo('隔壁单元的消防栓是绿色的')) expect(answer).toMatch(/明白|理解|听懂|了解/)
})

test('in a group a character answers the user, and not in the words of the one before', () => {
  const { scene } = talkWith(stranger)
  // The history ends with another character's line, so the user's question has to be found further
  // back.
  scene.lines.push(
    { role: 'user', content: '3加4等于多少', at: evening },
    { role: 'assistant', speaker: '阿舟', content: '晚安', at: evening },
  )
  expect(reply(scene)).toContain('7')
})

// Each run repeats something that a pattern may begin with, and the final `x` breaks it off. A
// pattern that backtracks heavily would take far too long on some 20,000 characters.
test.each(['[表情：', '我真的', '你可以', '今天要', '哈', ' ', '啊', '记得我', '1', '他说', '不', 'so '])(
  'a history of very long runs of “%s” is answered in a moment',
  (run) => {
    const text = `${run.repeat(20_000 / run.length)}x`
    const { say, scene } = talkWith({ ...stranger, persona: text, memory: text })
    say('你好')
    for (const role of ['user', 'assistant', 'user', 'assistant'] as const) {
      scene.lines.push({ role, content: text, at: scene.now })
    }
    const before = process.cpuUsage()
    say(text)
    say('你还记得我说过的那件事吗')
    // `cpuUsage` counts microseconds, so this allows 500 ms for both messages. Processor time is
    // used because waiting for other programs doesn't count towards it.
    expect(process.cpuUsage(before).user / 1000).toBeLessThan(500)
  },
)
