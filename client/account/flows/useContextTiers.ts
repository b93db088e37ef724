import { computed, reactive, ref, shallowRef } from 'vue'
import { type Fields, numberOf, recordOf, textOf } from '../../../contract/fields.ts'
import { useReturn } from '../../kit/useReturn.ts'
import { useTimeout } from '../../kit/useTimeout.ts'
import { apiClient } from '../../shell/requests/apiClient.ts'
import { failureText, isRefusal, judgeReply } from '../../shell/requests/replies.ts'
import { tierName, tierOptionsOf } from './tierOptions.ts'

/** The key under which the service may list the default among the characters' tiers. */
const DEFAULT_KEY = '_default'

const accountPage = {
  defaultSet: (_name: string) => '默认档位已切换',
  defaultFailed: (reason: string) => `切换失败：${reason}`,
  overrideSet: '角色档位已更新',
  overrideFailed: (reason: string) => `设置失败：${reason}`,
  messageMs: 2500,
  /** Lists the tiers as the service sends them. */
  keepsOrder: false,
  /** What is sent for "use the default"; the service takes both forms. */
  noTier: null as '' | null,
}

/** The chosen tiers by character, and the default. */
const choicesIn = ({ current, default: usual }: Fields) =>
  new Map(
    Object.entries({ ...recordOf(current), [DEFAULT_KEY]: usual }).map(([key, tier]) => [key, textOf(tier)]),
  )

/** The context tiers and the user's choices among them. A character's key is a slug, or "agent_" and an id. */
export function useContextTiers(differences: Partial<typeof accountPage> = {}) {
  const page = { ...accountPage, ...differences }
  const options = shallowRef(tierOptionsOf(undefined))
  const rounds = shallowRef(new Map<string, number>())
  const isLoaded = ref(false)
  const message = ref('')
  const messageTimer = useTimeout()
  /** The tiers on screen, and those last confirmed by the service; an empty tier is no override. */
  const shown = reactive(new Map<string, string>())
  const saved = new Map<string, string>()
  const lastChange = new Map<string, symbol>()
  /** One change after another, so that the one made last is also the last that the service hears. */
  let lastSent: Promise<unknown> = Promise.resolve()

  const overrideOf = (key: string) => shown.get(key) ?? ''
  /** Empty while it isn't known: another tier's price would be wrong. */
  const defaultTier = computed(() => shown.get(DEFAULT_KEY) || (isLoaded.value ? 'free' : ''))
  const optionOf = (id: string) => options.value.find((option) => option.id === id)

  async function load() {
    await lastSent
    const before = new Map(lastChange)
    const reply = recordOf(await apiClient.getContextTier())
    if (isRefusal(reply)) return
    const choices = choicesIn(reply)
    for (const key of new Set([...choices.keys(), ...shown.keys()])) {
      if (lastChange.get(key) !== before.get(key)) continue // Changed by the user while this load was running
      const tier = choices.get(key) ?? ''
      shown.set(key, tier)
      saved.set(key, tier)
    }
    rounds.value = new Map(
      Object.entries(recordOf(reply.rounds)).map(([key, count]) => [key, numberOf(count, 0)]),
    )
    options.value = tierOptionsOf(reply.tiers, page.keepsOrder)
    isLoaded.value = true
  }
  useReturn(() => void load().catch(() => {})) // What was read stays

  async function send(key: string, tier: string) {
    try {
      const reply = await apiClient.setContextTier(tier || page.noTier, key === DEFAULT_KEY ? null : key)
      return judgeReply(reply, '未知错误')
    } catch (failure) {
      return { done: await isChosen(key, tier), text: failureText(failure, '网络错误') }
    }
  }

  /** Each turn is charged by its tier, so a change whose answer was lost is looked up. */
  async function isChosen(key: string, tier: string) {
    const reply = await apiClient.getContextTier().catch(() => undefined)
    if (!reply || isRefusal(reply)) return false
    const chosen = choicesIn(recordOf(reply)).get(key) ?? ''
    saved.set(key, chosen)
    return chosen === tier
  }

  /** Optimistic update: reverts the choice when the service refuses it, unless a later one was made. */
  async function change(key: string, tier: string, doneText: string, failedText: (reason: string) => string) {
    const thisChange = Symbol()
    lastChange.set(key, thisChange)
    shown.set(key, tier)
    const sent = lastSent.then(() => send(key, tier))
    lastSent = sent
    const judged = await sent
    if (judged.done) saved.set(key, tier)
    else if (lastChange.get(key) === thisChange) shown.set(key, saved.get(key) ?? '')
    message.value = judged.done ? doneText : failedText(judged.text)
    messageTimer.start(page.messageMs, () => {
      message.value = ''
    })
  }

  /** An empty tier means "use the default". */
  const setOverride = (key: string, tier: string) => change(key, tier, page.overrideSet, page.overrideFailed)

  return {
    options,
    defaultTier,
    rounds,
    totalRounds: computed(() => [...rounds.value.values()].reduce((sum, count) => sum + count, 0)),
    isLoaded,
    message,
    load,
    optionOf,
    overrideOf,
    priceFor: (key: string) => optionOf(overrideOf(key) || defaultTier.value)?.price ?? 2,
    chooseDefault: (tier: string) =>
      change(DEFAULT_KEY, tier, page.defaultSet(tierName(tier)), page.defaultFailed),
    setOverride,
    /** Like `setOverride`, but sends no tier that the character has already. Another device may have changed it. */
    chooseFor: async (key: string, tier: string) => {
      const isShown = isLoaded.value && tier === overrideOf(key)
      if (!isShown || !(await isChosen(key, tier))) await setOverride(key, tier)
    },
  }
}
