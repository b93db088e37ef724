/*
 * Builds the state of the activity centre and provides it to the components below, which reach it
 * through `useActivityCentre`. The parts are wired together here and refresh one shared balance
 * through `loadBalance`. Mounting and each new day load the lists, tasks and sign-ins, while the
 * mall's goods wait until their tab is selected.
 */
import { type InjectionKey, onMounted, provide, ref } from 'vue'
import { injected } from '../kit/injected.ts'
import { useEvery } from '../kit/useEvery.ts'
import { useNewDay } from '../kit/useNewDay.ts'
import { useBalance } from './balance.ts'
import { useCardSignin } from './daily/useCardSignin.ts'
import { useCreditsSignin } from './daily/useCreditsSignin.ts'
import { useDailyTasks } from './daily/useDailyTasks.ts'
import { useActivityDetail } from './detail/useActivityDetail.ts'
import { useChatCards } from './mall/useChatCards.ts'
import { useMall } from './mall/useMall.ts'
import { useActivityList } from './overview/useActivityList.ts'
import type { CentreTab } from './tabs.ts'

function createActivityCentre() {
  const tab = ref<CentreTab>('activity')
  /** The clock of all countdowns. */
  const now = ref(Date.now())
  const { balance, loadBalance } = useBalance()
  const list = useActivityList(tab)
  const detail = useActivityDetail()
  // The order matters from here: the card sign-in needs `cards`, and the mall needs both `cards`
  // and the sign-in's loader.
  const cards = useChatCards(loadBalance)
  const daily = useDailyTasks(() => tab.value === 'daily', loadBalance)
  const creditsSignin = useCreditsSignin(loadBalance)
  const cardSignin = useCardSignin(cards, loadBalance)
  const mall = useMall(cards, loadBalance, cardSignin.loadCardSignin)

  function selectTab(key: CentreTab) {
    tab.value = key
    // Marks what the last load found, before the reload below starts; ids that the reload adds
    // turn `hasUnseen` on again.
    if (key === 'activity') list.markSeen()
    if (key === 'mall') void mall.loadMallGoods()
    else if (key === 'daily') void Promise.all([daily.loadDailyTasks(), cardSignin.loadCardSignin()])
    else void list.loadActivities()
  }

  function load() {
    void list.loadActivities()
    void cardSignin.loadCardSignin()
    void daily.loadDailyTasks()
    void creditsSignin.loadCreditsSignin()
    void loadBalance()
  }
  onMounted(load)
  useNewDay(() => {
    // Comes before `load`, so that it can't wipe what the reload brings.
    creditsSignin.forgetSignin()
    load()
  })
  useEvery(1000, () => {
    // Read from the system clock rather than counted up, so late ticks don't add up to an error.
    now.value = Date.now()
  })

  return {
    tab,
    selectTab,
    now,
    balance,
    loadBalance,
    list,
    detail,
    daily,
    creditsSignin,
    cardSignin,
    cards,
    mall,
  }
}

type ActivityCentre = ReturnType<typeof createActivityCentre>

const key: InjectionKey<ActivityCentre> = Symbol('activity centre')

/**
 * Call it during a component's setup: `provide` and `onMounted` attach to the current instance.
 */
export function provideActivityCentre() {
  const centre = createActivityCentre()
  provide(key, centre)
  return centre
}

/** The state that the page's tabs, dialogs and panels share. */
export const useActivityCentre = () => injected(key)
