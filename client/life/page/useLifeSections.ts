/*
 * Keeps the parts of the page around the life record in one reactive object, and the letters in
 * useLetters. A load sends its requests side by side and writes each reply as it lands, so a slow
 * part holds up none of the others. Clearing swaps in a fresh empty set.
 */
import { ref } from 'vue'
import type {
  BigEvent,
  LifeAchievement,
  LifeDiaryEntry,
  LifeDream,
  LifeGoal,
  LifeMemory,
  LifeTimelineEvent,
  Relationship,
} from '../../../contract/characters/life.ts'
import { useLatest } from '../../kit/useLatest.ts'
import { reloadCredits } from '../../shell/stores/userStore.ts'
import { lifeClient } from '../lifeClient.ts'
import { useLetters } from '../shared/useLetters.ts'

interface Sections {
  relationship: Relationship
  achievements: LifeAchievement[]
  dreams: LifeDream[]
  memories: LifeMemory[]
  timeline: LifeTimelineEvent[]
  diary: LifeDiaryEntry[]
  goal?: LifeGoal
  storyline: { day: number; event: string }[]
  goalAchieved?: { description: string } | null
  bigEvent?: BigEvent | null
}

/**
 * Built anew on each call, so that cleared sections share no arrays with earlier ones.
 */
const emptySections = (): Sections => ({
  relationship: { affinity: 0, highest: 0, level: '', emoji: '👋', progress: 0 },
  achievements: [],
  dreams: [],
  memories: [],
  timeline: [],
  diary: [],
  storyline: [],
})

/** Everything on the life page beside the life record. Each part arrives by itself; one that fails stays as it was. */
export function useLifeSections() {
  const sections = ref(emptySections())
  const mail = useLetters()
  const latest = useLatest()

  function clear() {
    sections.value = emptySections()
    mail.take({ letters: [] })
  }

  function load(id: string) {
    const isLatest = latest.begin()
    // Replies go into the object held at this moment. After a later clear they would land in the
    // discarded one, so a caller that wants both must clear before it loads.
    const held = sections.value
    // Replies of an overtaken load are dropped, and a failure is swallowed, which leaves the part
    // unchanged.
    const on = <Reply>(request: Promise<Reply>, take: (reply: Reply) => void) =>
      void request.then((reply) => isLatest() && take(reply)).catch(() => {})

    on(lifeClient.relationship(id), (reply) => {
      held.relationship = reply ?? held.relationship
    })
    on(lifeClient.achievements(id), ({ achievements, new_unlocks }) => {
      if (!Array.isArray(achievements)) return
      held.achievements = achievements
      // New unlocks are acknowledged only after the list that holds them has been taken over.
      if (new_unlocks?.length) lifeClient.acknowledgeAchievements(id)
    })
    // Each name is at once the client's method, the field in the reply and the key in Sections, so
    // the three must stay equal.
    for (const name of ['dreams', 'memories', 'timeline', 'diary'] as const) {
      on<Partial<Pick<Sections, typeof name>>>(lifeClient[name](id), ({ [name]: list }) => {
        if (Array.isArray(list)) Object.assign(held, { [name]: list })
      })
    }
    on(lifeClient.goal(id), ({ success, goal, storyline, goal_achieved }) => {
      // A successful reply replaces all three, so a goal that is missing from it clears the one
      // shown.
      if (success) Object.assign(held, { goal, storyline: storyline ?? [], goalAchieved: goal_achieved })
    })
    on(lifeClient.letters(id), mail.take)
    void reloadCredits()
    on(lifeClient.pendingBigEvent(id), (pending) => {
      held.bigEvent = pending
    })
  }

  return { sections, mail, clear, load }
}
