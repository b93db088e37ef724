import { ref, shallowRef } from 'vue'
import type {
  LifeAchievement,
  LifeDream,
  LifeRecord,
  Relationship,
} from '../../../contract/characters/life.ts'
import { useLatest } from '../../kit/useLatest.ts'
import { lifeClient } from '../lifeClient.ts'

export interface LifeGlance {
  life: LifeRecord
  relationship: Partial<Relationship>
  achievements: LifeAchievement[]
  dreams: LifeDream[]
}

const orNothing = <Reply>(request: Promise<Reply>) => request.catch(() => undefined)
const nextFrame = () => new Promise(requestAnimationFrame)

/** Undefined without a life. Rejects only when the life itself can't be fetched. */
async function loadGlance(slug: string): Promise<LifeGlance | undefined> {
  const state = await lifeClient.life(slug)
  if (state.kind === 'unknown') throw new Error('The life could not be read')
  if (state.kind !== 'life') return undefined
  return {
    life: state.life,
    relationship: (await orNothing(lifeClient.relationship(slug))) ?? {},
    achievements: (await orNothing(lifeClient.achievements(slug)))?.achievements ?? [],
    dreams: (await orNothing(lifeClient.dreams(slug)))?.dreams ?? [],
  }
}

/** The backdrop appears at once and the sheet when the load has ended. A panel closed meanwhile stays closed. */
export function useLifePanel(slug: () => string) {
  const isOpen = ref(false)
  const isSheetShown = ref(false)
  const glance = shallowRef<LifeGlance>()
  const latest = useLatest()

  function close() {
    latest.cancel()
    isOpen.value = false
    isSheetShown.value = false
  }

  async function open() {
    const isLatest = latest.begin()
    isOpen.value = true
    // The slide transition needs a painted frame to start from
    await nextFrame()
    await nextFrame()
    try {
      const loaded = await loadGlance(slug())
      if (!isLatest()) return
      glance.value = loaded
      isSheetShown.value = true
    } catch {
      if (!isLatest()) return
      alert('生活数据加载失败，请重试')
      close()
    }
  }

  return { isOpen, isSheetShown, glance, open, close }
}
