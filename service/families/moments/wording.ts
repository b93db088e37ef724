/*
 * Writes the words that characters put into the feed: posts, comments and answers. `post` settles
 * on a topic first, while `comment` and `answer` describe the post as its reader sees it. All
 * three end in `say`, which asks the writer, then cleans and shortens what comes back. Each hands
 * it a function with words of its own, for when the model fails or leaves nothing usable. `post`
 * returns the topic along with the text, because `topicFor` avoids repeats by comparing the topics
 * of earlier posts.
 */
import { ignoreModelFailure } from '../../engines/engines.ts'
import { pick } from '../../random.ts'
import type { Service } from '../../service.ts'
import { characters, type StoredCharacter } from '../../store/characters/characters.ts'
import { type CommentRow, type FullPost, momentPosts } from '../../store/life/momentPosts.ts'
import { localDay } from '../../store/localTime.ts'
import { reply } from '../../writer/builtIn/builtIn.ts'
import { talkerOf } from '../../writer/builtIn/talker.ts'
import { consolation } from '../../writer/consolation.ts'
import { interventionFor } from '../../writer/safety.ts'
import type { Scene } from '../../writer/scene.ts'
import { replyWriter } from '../../writer/writer.ts'
import { conversations } from '../chat/conversations.ts'
import { lifeKeeper } from '../life/keeper.ts'
import { onOthers, onPictures, snapshots } from './phrases.ts'

/**
 * Counts characters in `say` but lines in `plain`. Lines there are never empty, so the first 300
 * already hold at least 300 characters and the cut loses nothing that `say` would keep.
 */
const LONGEST = 300
/** A topic isn't repeated within this many of the character's posts, unless no other is left. */
const REMEMBERED = 60

const writingRules = '你在写朋友圈里的文字。只输出正文，不加引号、署名、动作描写、图片或任何标记。'

/** Chat markup and message breaks mean nothing in the feed. */
const plain = (text: string) =>
  text
    .replace(/!\[[^[\]]*\]\([^()]*\)|\[[\p{L}\d_]{1,20}[:：][^[\]]*\]|\*+|^#+ /gmu, '')
    .split(/[\n|]/)
    .map((line) => line.trim())
    .filter(Boolean)
    .slice(0, LONGEST)
    .reduce((joined, line) => (/[\p{L}\p{N}]$/u.test(joined) ? `${joined} ${line}` : joined + line), '')

/** Rules pick the topic and the model writes the text. Without a model, or when it fails, the built-in text is used. */
export function momentWording(service: Service) {
  const { store } = service
  const posts = store.use(momentPosts)
  const writer = replyWriter(service)
  const { sceneOf } = conversations(service)

  async function say(
    character: StoredCharacter,
    purpose: string,
    instruction: string,
    ownWords: (scene: Scene) => string,
  ) {
    const scene = { ...sceneOf(character, []), writingRules }
    const text = await writer
      .say(character.account, scene, { purpose, instruction, fallback: ownWords })
      .catch(ignoreModelFailure)
    // A reply made only of markup is empty after `plain`, so the own words step in here as well.
    // `Array.from` splits by code point, so the cut can't leave half of a surrogate pair.
    return Array.from(plain(text ?? '') || plain(ownWords(scene)))
      .slice(0, LONGEST)
      .join('')
  }

  /** What happened that day in the simulated life comes first, then what fits the character at any time. */
  function topicFor(character: StoredCharacter, day: string, random: () => number) {
    const told = posts.latestOf(character.account, character.id, REMEMBERED)
    const living = lifeKeeper(service).open(character.account, character.key)
    const lived = living?.life.log.history.find(({ date }) => date === day)?.events ?? []
    // An event counts as told only if a post of the same day had it as topic. The same words in
    // yesterday's post don't hold it back today.
    const untold = lived.find((event) =>
      told.every(({ topic, created_at }) => topic !== event || localDay(created_at) !== day),
    )
    if (untold) return untold
    // Cleaned before comparing, since the cleaned form is what `post` returns as the topic.
    const own = talkerOf(character).life?.moments.map(plain) ?? []
    const stock = [...own, ...snapshots]
    const topics = told.map(({ topic }) => topic)
    // The character's own moments go first; the shared snapshots are touched only when every one
    // of its own was used recently.
    const fresh = [own, snapshots]
      .map((list) => list.filter((one) => !topics.includes(one)))
      .find((list) => list.length)
    if (fresh) return pick(fresh, random)
    // Every stock topic is among the recent ones here, so no index is -1. With the newest first,
    // the largest index was used longest ago: topics [c, a, b] give b. `snapshots` keeps the list
    // from being empty, which `reduce` without a start value needs.
    return stock.reduce((oldest, one) => (topics.indexOf(one) > topics.indexOf(oldest) ? one : oldest))
  }

  function nameOf(id: number | null, reader: StoredCharacter) {
    if (id === null) return '对方'
    return id === reader.id ? '你' : (store.use(characters).byId(id)?.name ?? '有人')
  }

  function describe(post: FullPost, reader: StoredCharacter) {
    // Only on the user's posts does the topic tell what a picture shows. On a character's post it
    // is what the post is about, so it isn't passed on as a picture's content.
    const seen = post.character_id === null && post.topic ? `，图里是：${post.topic}` : ''
    const pictures = post.pictures === '[]' ? '' : `（配了图${seen}）`
    const comments = post.comments
      .slice(-8)
      .map((one) => `${nameOf(one.character_id, reader)}评论：${one.content}`)
    return [
      `${nameOf(post.character_id, reader)}发了一条朋友圈：「${post.content}」${pictures}`,
      ...comments,
    ].join('\n')
  }

  // Lets the built-in writer reply as if `words` were the only line of the chat. Words that call
  // for an intervention get the consolation instead. The fixed phrase covers only an ordinary
  // reply that `plain` leaves empty.
  const answerTo = (words: string) => (scene: Scene) => {
    const heard: Scene = { ...scene, lines: [{ role: 'user', content: words, at: scene.now }] }
    return interventionFor(words) ? consolation(heard) : plain(reply(heard)) || '看到啦。'
  }

  return {
    async post(
      character: StoredCharacter,
      { at, isPrivate }: { at: number; isPrivate: boolean },
      random: () => number,
    ) {
      const topic = topicFor(character, localDay(at), random)
      // A snapshot is a line that all characters share, so the model is asked for an incident of
      // its own instead. The snapshot still serves as the fallback text and as the topic returned.
      const isStock = snapshots.includes(topic)
      const instruction = [
        '发一条朋友圈，六十字以内，不要和你最近发过的重复。',
        isStock ? '写你今天遇到的一件小事，要合乎你的身份和生活。' : `写这件事：「${topic}」。`,
        isPrivate ? '这条只有对方看得到。' : '别人也看得到，不要写对方的私事。',
      ].join('')
      return { topic, content: await say(character, 'moment-post', instruction, () => topic) }
    },
    comment(character: StoredCharacter, post: FullPost, random: () => number) {
      const isUsers = post.character_id === null
      // A user's post with text is answered like a message. One with pictures alone gets a remark
      // on pictures, and a character's post gets a general one.
      const ownWords =
        isUsers && post.content ? answerTo(post.content) : () => pick(isUsers ? onPictures : onOthers, random)
      return say(
        character,
        'moment-comment',
        `${describe(post, character)}\n写一句评论，三十字以内。`,
        ownWords,
      )
    },
    answer: (character: StoredCharacter, post: FullPost, { content }: CommentRow) =>
      say(
        character,
        'moment-answer',
        `${describe(post, character)}\n回复对方的评论「${content}」，四十字以内。`,
        answerTo(content),
      ),
  }
}
