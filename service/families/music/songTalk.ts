const answers: [asked: RegExp, answer: (title: string) => string][] = [
  [/听过/, (title) => `以前没听过${title}，正好和你从头听一遍。`],
  [/想起/, () => '是谁呀？愿意说的话，我边听边听你讲。'],
  [/挑一首|换一首/, () => '我想听点慢的。去「加歌」里搜搜钢琴？'],
  [/这首|这歌|好听|在听什么/, (title) => `${title}挺耐听的，越往后越安静。你最喜欢哪一段？`],
]

/** Without a model: the words for a remark on the song that plays. Other messages get the usual built-in reply. */
export function songTalk(message: string, musicContext = ''): (() => string) | undefined {
  const title = /《[^《》]{1,100}》/.exec(musicContext)?.[0]
  const answer = answers.find(([asked]) => asked.test(message))?.[1]
  return title && answer ? () => answer(title) : undefined
}
