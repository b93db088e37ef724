// Lines for every character; each adds its own punctuation. They are written as in `Manner`.

/** To a statement that no rule has understood. They claim nothing about it. */
export const notUnderstood = [
  '这句我没太明白。|能再多说一点吗？',
  '我怕理解错了。|你是怎么看这件事的？',
  '我还没听懂，不想乱接。|你再讲细一点。',
  '这个我不太了解。|你说，我听着。',
]

/** To a question about the character that it has no answer for. */
export const noOwnAnswer = [
  '被你问住了。|这个我答不上来。',
  '我没太明白你问的是什么。|换个说法再问一次？',
  '这个我还真没想过。|不想随口编一个给你。',
]

/** The user may have said it, in words that no rule matched. */
export const notRecalled = ['这个我没想起来。|再告诉我一次好吗？', '我没记下这件事，不想乱猜。|你再说一次？']

/** To an old memory of somebody who is in a bad way. */
export const toOldMemory = [
  '这些事你都还记得。|愿意的话，再给我讲讲{ta}。',
  '嗯，我听着。|那时候的{ta}是什么样的？',
]

/** Put before an answer that has to be given again. */
export const saidBefore = ['还是那句，', '再说一遍，', '跟刚才一样，']

export const hardToRead = ['看不懂的先跳过，后面会自己接上。', '看不懂很正常，写的人也花了很久。']

/** To somebody who has a hard time. */
export const withoutAnswer = [
  '我没有现成的答案。|可你不用一个人想。',
  '这个我说不准。|你先别逼自己今天就想清楚。',
  '换了谁，都要想好一阵子。|慢慢来。',
]
/** Generic follow-up questions, for when the character has only been acknowledging. */
export const probes = [
  '你是想让我出出主意，还是就想说说？',
  '说到这儿，你自己是什么感觉？',
  '这些你还跟别人说过吗？',
]

/** Said in the middle of something sad, where a quip would hurt. */
export const gently: Partial<Record<string, string[]>> = {
  thanks: ['不用谢。|你什么时候来说都行。', '不客气。|我一直在。'],
  yourFamily: ['听你说着，我也想起家里人了。|你接着说。', '想到他们，我也会停一下。|你说你的，我在听。'],
  bye: ['好。|路上慢一点，想说了再来。', '好，今天就到这里。|你已经说了很多了。'],
}

/** What the user might say next, by the part of the day. */
export const suggested = {
  morning: ['你在干嘛？', '早，今天要出门', '给我讲个故事吧'],
  day: ['你在干嘛？', '刚忙完，歇一会儿', '给我讲个故事吧'],
  evening: ['你在干嘛？', '今天有点累', '给我讲个故事吧'],
  night: ['你在干嘛？', '还没睡着', '给我讲个故事吧'],
}
