/*
 * Fills the first user's feed with posts, likes, comments, covers and visits. Written posts from
 * pastMoments.ts are joined by posts drawn from the saved life of one character, so `seedLife` has
 * to run first. `timeOf` turns days back and a clock time into a moment, and the inner `add`
 * stores a post with all that hangs on it. Characters are named in the data and turned into row
 * ids by `idOf`, with null for the user.
 */
import type { Service } from '../service.ts'
import type { Life } from '../simulation/lifeState.ts'
import { bonds } from '../store/characters/bonds.ts'
import { characterRows } from '../store/characters/characterRows.ts'
import { lives } from '../store/life/lives.ts'
import { momentNews } from '../store/life/momentNews.ts'
import { momentPosts } from '../store/life/momentPosts.ts'
import { momentSwitches } from '../store/life/momentSwitches.ts'
import { momentVisits } from '../store/life/momentVisits.ts'
import { addDays, localDay } from '../store/localTime.ts'
import { MINUTE_MS } from '../time.ts'
import { pictureAddress } from '../writer/bundledMedia.ts'
import { affinities, covers, ME, type PastPost, pastPosts, visitors } from './pastMoments.ts'

const DAYS = 10
/** The one character with a seeded life. */
const LIVING = '林小满'

/** What she posted of her simulated days, so that feed, diary and chat tell the same. */
function postsOfLife({ store, now }: Service, account: number): PastPost[] {
  // Without a saved life the history is empty, and she simply has no posts.
  const state = store.use(lives).find(account, LIVING)?.state
  const history = state ? (JSON.parse(state) as Life).log.history : []
  return Array.from({ length: DAYS }, (_, back) => back).flatMap((back) => {
    const events = history.find(({ date }) => date === addDays(localDay(now()), -back))?.events ?? []
    // The days 1, 5 and 9 back tell their first and last event, the others just the first. Five
    // days back, the first is posted at 16:30 and the last at 20:35.
    const told = back % 4 === 1 ? [events[0], events.at(-1)] : [events[0]]
    return told.flatMap((text, place): PastPost[] =>
      text
        ? [
            {
              at: [back, place ? '20:35' : `1${4 + (back % 3)}:${10 + back * 4}`],
              by: LIVING,
              text,
              likes: back % 2 ? ['阿舟'] : [],
            },
          ]
        : [],
    )
  })
}

/** Today's posts are squeezed into the part of the day that has passed. */
function timeOf([days, time]: PastPost['at'], now: number) {
  const [hours = 0, minutes = 0] = time.split(':').map(Number)
  const date = new Date(now)
  date.setDate(date.getDate() - days)
  const midnight = date.setHours(0, 0, 0, 0)
  // The share reaches 1 at 16:00. At 08:00 it is 0.5, so a post written for 14:10 lands at 07:05.
  // Times up to 16:00 therefore never lie in the future.
  const share = days === 0 ? Math.min(1, (now - midnight) / (16 * 60 * MINUTE_MS)) : 1
  return midnight + Math.floor((hours * 60 + minutes) * MINUTE_MS * share)
}

/** The first user finds ten days of posts, by characters whose moments go on at no charge. */
export function seedMoments(service: Service, account: number, { history }: { history: boolean }) {
  if (!history) return
  const { store, now, settings } = service
  const posts = store.use(momentPosts)
  // `ensure` gives a row id also for a character that has none yet, so posts can name characters
  // in any order.
  const idOf = (name: string) => (name === ME ? null : store.use(characterRows).ensure(account, name, now()))

  function add({ by, text, pictures = [], likes = [], threads = [], isPrivate }: PastPost, at: number) {
    const character = idOf(by)
    const post = posts.add(
      account,
      {
        character,
        content: text,
        topic: character ? text : '',
        pictures: pictures.map(pictureAddress),
        isPrivate,
      },
      at,
    )
    // A null id stands for the user, whose like is stored by a call of its own.
    for (const liker of likes.map(idOf)) {
      if (liker === null) posts.likeAsUser(post, true)
      else posts.like(post, liker)
    }
    // Runs on across all threads of the post: comments on a post from 10:00 come at 10:07, 10:14
    // and so on, but no later than now.
    let said = at
    for (const thread of threads) {
      // Each line answers the one before it, and a new thread starts again directly under the
      // post.
      let parent: number | null = null
      for (const line of thread) {
        // A line is `name：words` with the full-width colon, which must not occur again in the
        // words.
        const [name = '', words = ''] = line.split('：')
        said = Math.min(said + 7 * MINUTE_MS, now())
        parent = posts.comment(post, idOf(name), parent, words, said)
      }
    }
  }

  for (const post of [...pastPosts, ...postsOfLife(service, account)]) add(post, timeOf(post.at, now()))
  // For measurements: years of older posts, by those who show all of theirs
  const lasting = pastPosts.filter(({ by }) => !(by in affinities))
  // Starts where the ten days end and goes back three hours a post: 240 hours ago, then 243, then
  // 246. The posts repeat in turn, and a setting of 0 adds none.
  for (let count = 0; count < settings.longFeed; count++)
    add(lasting[count % lasting.length] as PastPost, now() - (DAYS * 24 + count * 3) * 60 * MINUTE_MS)

  const rows = store.use(characterRows)
  for (const [slug, cover] of Object.entries(covers))
    store
      .use(momentSwitches)
      .change(rows.ensure(account, slug, now()), { is_free: 1, cover: pictureAddress(cover) })
  // These are the same names that were left out of `lasting` above.
  for (const [slug, affinity] of Object.entries(affinities))
    store.use(bonds).grow(account, slug, affinity, now())
  // The number is how many minutes ago the visit took place.
  for (const [slug, minutes] of visitors)
    store.use(momentVisits).add(rows.ensure(account, slug, now()), now() - minutes * MINUTE_MS)
  store.use(momentNews).note(account, now())
}
