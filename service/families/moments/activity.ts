import { setTimeout as sleep } from 'node:timers/promises'
import { engines, ignoreModelFailure } from '../../engines/engines.ts'
import { pictureKind } from '../../guards/pictures.ts'
import { seededRandom } from '../../random.ts'
import { scheduler } from '../../scheduler.ts'
import type { Service } from '../../service.ts'
import { bonds } from '../../store/characters/bonds.ts'
import { characters, type StoredCharacter } from '../../store/characters/characters.ts'
import { files } from '../../store/files.ts'
import { momentNews } from '../../store/life/momentNews.ts'
import { momentPosts } from '../../store/life/momentPosts.ts'
import { momentSwitches } from '../../store/life/momentSwitches.ts'
import { type MomentTask, momentTasks } from '../../store/life/momentTasks.ts'
import { momentVisits } from '../../store/life/momentVisits.ts'
import { MINUTE_MS } from '../../time.ts'
import { pictureAddress } from '../../writer/bundledMedia.ts'
import { logFailure } from '../../wrongSetting.ts'
import { fileAddress } from '../files.ts'
import { audience } from './audience.ts'
import { illustrations } from './phrases.ts'
import { momentPlans } from './plans.ts'
import { momentWording } from './wording.ts'

export const PICTURE_PURPOSE = 'moment'

/**
 * The pause before a reaction. With the model's own time it must stay within the 6 s after which the client reloads.
 */
const READING_MS = 1200
/** From this affinity on, some posts are for the user alone. */
const CONFIDING = 50

/** Stores what a task has produced; runs in the transaction that closes the task. */
type Outcome = (() => void) | undefined
type Step = (task: MomentTask, character: StoredCharacter, random: () => number) => Outcome | Promise<Outcome>

/** What characters do in the feed: post, look, like, comment and answer. Registers its job with the scheduler. */
export function momentActivity(service: Service) {
  const { store, now } = service
  const records = store.use(characters)
  const posts = store.use(momentPosts)
  const tasks = store.use(momentTasks)
  const switches = store.use(momentSwitches)
  const visits = store.use(momentVisits)
  const news = store.use(momentNews)
  const plans = momentPlans(service)
  const wording = momentWording(service)
  const models = engines(service)
  const { characterMaySee } = audience(service)

  function visiblePost({ post_id }: MomentTask, character: StoredCharacter) {
    const post = post_id === null ? undefined : posts.find(character.account, post_id)
    return post && characterMaySee(character, post) ? post : undefined
  }

  function keepPicture({ id }: StoredCharacter, post: number, address: string) {
    posts.setPictures(post, [address])
    if (!switches.of(id).cover) switches.change(id, { cover: address })
  }

  /** The official character and the others don't see each other's posts. */
  function tellOthers(author: StoredCharacter, post: number, random: () => number) {
    for (const other of author.isOfficial ? [] : records.list(author.account))
      if (other.id !== author.id && !other.isOfficial && plans.isRunning(other) && random() < 0.6)
        tasks.add(other.id, 'react', now() + (2 + random() * 60) * MINUTE_MS, post)
  }

  const steps: Record<MomentTask['kind'], Step> = {
    async post({ due_at }, character, random) {
      const { id, account, key } = character
      // One that fell due while the service didn't run is told later, under its own time: its day has been paid
      if (!plans.mayPost(character)) return
      const isPrivate = store.use(bonds).of(account, key).affinity >= CONFIDING && random() < 0.1
      const words = await wording.post(character, { at: due_at, isPrivate }, random)
      return () => {
        // The switch may have been flipped while the model wrote
        if (!plans.mayPost(character)) return
        const post = posts.add(account, { character: id, ...words, isPrivate }, due_at)
        const bundled = illustrations.find(([cues]) => cues.test(words.content))?.[1]
        if (models.isConfigured(account, 'picture')) tasks.add(id, 'picture', now(), post)
        else if (bundled) keepPicture(character, post, pictureAddress(bundled))
        if (!isPrivate) tellOthers(character, post, random)
        news.note(account, now())
      }
    },

    async picture(task, character) {
      const { id, account } = character
      const post = visiblePost(task, character)
      if (!post) return
      const prompt = `手机随手拍的生活照，没有人物正脸，没有文字。内容：${post.content}`
      const bytes = await models
        .draw({ account, purpose: 'moment-picture', prompt })
        .catch(ignoreModelFailure)
      const kind = bytes && pictureKind(bytes)
      if (!kind) return
      return () => {
        const file = store
          .use(files)
          .add(account, { purpose: PICTURE_PURPOSE, type: kind.type, bytes, character: id }, now())
        keepPicture(character, post.id, fileAddress(file, kind.ending))
      }
    },

    async react(task, character, random) {
      const post = visiblePost(task, character)
      if (!post || !plans.isOn(character)) return
      const isUsers = post.character_id === null
      const isMentioned = posts.roleOf(post.id, character.id) === 'mentioned'
      const speaks = isMentioned || random() < (isUsers ? 0.75 : 0.25)
      const words = speaks ? await wording.comment(character, post, random) : ''
      return () => {
        posts.like(post.id, character.id)
        if (words) posts.comment(post.id, character.id, null, words, now())
        if (!isUsers) return
        visits.add(character.id, now())
        news.note(character.account, now())
      }
    },

    async answer(task, character) {
      const post = visiblePost(task, character)
      const asked = post?.comments.find(({ id }) => id === task.comment_id)
      if (!post || !asked) return
      const words = await wording.answer(character, post, asked)
      return () => {
        posts.comment(post.id, character.id, asked.id, words, now())
        news.note(character.account, now())
      }
    },

    visit: ({ due_at }, character) =>
      plans.isRunning(character) ? () => visits.add(character.id, due_at) : undefined,
  }

  async function perform(task: MomentTask) {
    const character = records.byId(task.character_id)
    const random = seededRandom(`moment/${task.id}/${task.due_at}`)
    try {
      const save = character && (await steps[task.kind](task, character, random))
      store.transaction(() => tasks.close(task.id) && save?.())
    } catch (failure) {
      // Otherwise it would be retried, and the model called, on every tick
      tasks.close(task.id)
      throw failure
    }
  }

  /** Posts whose picture the vision model is still describing; comments wait for the description. */
  const unseen = new Set<number | null>()
  const underWay = new Map<string, Promise<void>>()

  /** Tasks run side by side, but a character writes one post at a time, so that it knows what it has told. */
  async function run(isWanted: (task: MomentTask) => boolean) {
    const started = tasks
      .due(now())
      .filter((task) => isWanted(task) && !unseen.has(task.post_id))
      .map((task) => {
        const key = task.kind === 'post' ? `post by ${task.character_id}` : `task ${task.id}`
        const work = underWay.get(key) ?? perform(task).finally(() => underWay.delete(key))
        underWay.set(key, work)
        return work
      })
    await Promise.all(started)
  }

  // Two jobs, so that a slow picture never delays an answer
  const isOwnWork = ({ kind }: MomentTask) => kind === 'post' || kind === 'picture'
  scheduler(service).every('moments posts', 4000, () => {
    plans.beginDays()
    return run(isOwnWork)
  })
  scheduler(service).every('moments reactions', 4000, () => run((task) => !isOwnWork(task)))

  return {
    /** Starts on what is due without waiting for the scheduler. A new post's tasks wait until `looking` has ended. */
    hurry(fresh?: { post: number; looking: Promise<unknown> }) {
      if (fresh) unseen.add(fresh.post)
      const pause = sleep(READING_MS * service.settings.replyPace, undefined, { ref: false })
      Promise.all([pause, fresh?.looking.finally(() => unseen.delete(fresh.post))])
        .then(() => (store.db.isOpen ? run(() => true) : undefined))
        .catch((failure) => logFailure('A character could not act in the moments feed:', failure))
    },
  }
}
