/*
 * Runs the trial chats: it loads each role's lines from storage, supplies a greeting, sends the
 * user's line and adds the answer. Lines and quotas belong to a role id, while the draft and the
 * one running request are shared by all roles. openTrial must come first, since the remaining
 * count is worked out for the open role. As the user can switch roles during a request, code after
 * an await writes under the id it started with and checks openId before it touches what is shown.
 */
import { computed, ref, shallowReactive } from 'vue'
import { type PlazaRole, TRIAL_LINES, TRIAL_PREFIX } from '../../../contract/characters/plaza.ts'
import { recordOf, textOf } from '../../../contract/fields.ts'
import { useTimeout } from '../../kit/useTimeout.ts'
import { privateChatClient } from '../../private_chat/privateChatClient.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { apiClient } from '../../shell/requests/apiClient.ts'
import { generateGreeting } from '../data/plazaClient.ts'
import { playableRoleVoice } from '../data/roles.ts'
import {
  countTrialLine,
  type PlazaTrialMessage,
  readTrialLog,
  trialCountToday,
  writeTrialLog,
} from '../data/storedRecords.ts'
import type { PlazaList } from '../data/usePlazaList.ts'
import {
  countUserLines,
  greetingLine,
  hintLine,
  historyOf,
  linesOfReply,
  NO_GREETING,
  trialGreetingFallback,
} from './trialLines.ts'
import type { TrialVoice } from './useTrialVoice.ts'

const TAKE_AWAY_FROM = 2
const MOST_GREETING_TRIES = 3
const AUTO_SPEAK_MS = 300
const REPLY_LIMIT_MS = 120_000

async function askRole(
  role: PlazaRole,
  message: string,
  earlier: PlazaTrialMessage[],
): Promise<PlazaTrialMessage[]> {
  // The prefix keeps the trial's agent id distinct from the role's plain id.
  const agent = { id: TRIAL_PREFIX + role.id, name: role.name }
  try {
    const response = await privateChatClient.reply(
      { agent, message, history: historyOf(earlier), free_trial: true },
      AbortSignal.timeout(REPLY_LIMIT_MS),
    )
    if (response.ok) return linesOfReply(await response.text())
    const refusal = recordOf(await response.json().catch(() => undefined))
    // A refusal becomes a hint, so it appears in the conversation but is not counted as a reply.
    return [hintLine(textOf(refusal.error) || textOf(refusal.message) || `HTTP ${response.status}`)]
  } catch {
    return [hintLine('网络繁忙，请重试')]
  }
}

/** The free conversations with the plaza's roles. Each is kept under its role's id, whichever slide is shown. */
export function useTrial(lists: PlazaList, voice: TrialVoice) {
  // Shallow: a change is noticed when a new array is set, not when a line is pushed into an old
  // one. Hence save always gets a whole new list or the stored one.
  const conversations = shallowReactive(new Map<string, PlazaTrialMessage[]>())
  const greetings = new Map<string, { __greetTries: number; text: string; isAsking: boolean }>()
  const openId = ref('')
  const draft = ref('')
  const sendingId = ref('')
  const countToday = ref(0)
  const autoSpeak = useTimeout()

  function storedLines(id: string) {
    // Storage is read once per role; afterwards the map is the source and save keeps both in step.
    if (!conversations.has(id)) conversations.set(id, readTrialLog(id))
    return conversations.get(id) ?? []
  }

  function save(id: string, lines: PlazaTrialMessage[]) {
    conversations.set(id, lines)
    writeTrialLog(id, lines)
  }

  const userLines = computed(() => countUserLines(conversations.get(openId.value) ?? []))
  // The stricter of the two counts decides. If TRIAL_LINES is 5, two lines counted today and four
  // in the conversation leave 5 - 4 = 1.
  const remaining = computed(() => Math.max(0, TRIAL_LINES - Math.max(countToday.value, userLines.value)))
  // While the open role is still answering, its last allowed line does not yet show the trial as
  // full.
  const isQuotaFull = computed(() => remaining.value === 0 && sendingId.value !== openId.value)

  /** Undefined while an earlier call for the role is still waiting. */
  async function loadRoleGreeting(role: PlazaRole): Promise<string | undefined> {
    const greeting = greetings.get(role.id) ?? { __greetTries: 0, text: '', isAsking: false }
    // Stored before the wait, so a second call finds the same entry and sees isAsking.
    greetings.set(role.id, greeting)
    if (greeting.isAsking) return
    // The count rises only when a request is really made. After three without a text, the fallback
    // from the intro is used with no further request.
    if (!greeting.text && greeting.__greetTries++ < MOST_GREETING_TRIES) {
      greeting.isAsking = true
      greeting.text = await generateGreeting(role.name, role.intro, role.setting || role.appearance || '')
      greeting.isAsking = false
      if (greeting.text) {
        lists.changeRole(role.id, { greeting: greeting.text })
        // If saving fails, the next visitor tries again
        apiClient.plazaGreetingUpdate({ id: role.id, greeting: greeting.text }).catch(() => {})
      }
    }
    return greeting.text || trialGreetingFallback(role)
  }

  async function openTrial(role: PlazaRole) {
    const { id } = role
    openId.value = id
    countToday.value = trialCountToday(id)
    const lines = storedLines(id)
    // A conversation has begun if it has a second line or a real first one. A lone placeholder
    // does not count, so opening the role again asks for a greeting once more.
    if (lines.length > 1 || (lines[0] && lines[0].text !== NO_GREETING)) return save(id, lines)
    // The placeholder takes the first place now, so that whatever the user writes during the wait
    // comes after it and the greeting can replace it later.
    save(id, [greetingLine(id, role.greeting || NO_GREETING)])
    if (role.greeting) return
    const greeting = await loadRoleGreeting(role)
    // The user may have written meanwhile
    if (greeting && openId.value === id) save(id, [greetingLine(id, greeting), ...storedLines(id).slice(1)])
  }

  async function sendTrialMessage(role: PlazaRole) {
    const { id } = role
    const text = draft.value.trim()
    // sendingId blocks a second message for any role, not just for this one.
    if (isQuotaFull.value || sendingId.value || !text) return
    // Read again because the stored count may have changed since the trial was opened.
    countToday.value = trialCountToday(id)
    if (remaining.value === 0) return showToast('本角色今天已聊满 5 句', 'info')

    // Taken before the new line is saved; the message travels separately and would otherwise be in
    // the history as well.
    const earlier = storedLines(id)
    draft.value = ''
    sendingId.value = id
    save(id, [...earlier, { role: 'me', text }])
    const answer = await askRole(role, text, earlier)
    // The place the reply is about to take: after a greeting and one user line it is 2. The voice
    // uses it to tell lines apart.
    const index = storedLines(id).length
    // Read afresh, because a greeting may have replaced the placeholder during the wait; writing
    // back the earlier list would undo that.
    save(id, [...storedLines(id), ...answer])
    sendingId.value = ''

    const [reply] = answer
    // A leading hint means that the role said nothing, so the daily count is left alone.
    if (!reply || reply.isHint) return
    countTrialLine(id)
    // The display belongs to the open role, which may no longer be the one that answered.
    countToday.value = trialCountToday(openId.value)
    if (trialCountToday(id) >= TRIAL_LINES) showToast('今日试聊已满，可以点「带走继续聊」继续', 'info')
    if (!playableRoleVoice(role)) return
    // By then the user may have left the role or started another sound, so both are checked when
    // the time is up.
    autoSpeak.start(
      AUTO_SPEAK_MS,
      () => openId.value === id && !voice.isPlaying() && voice.speakTrialLine(role, reply, index),
    )
  }

  return {
    draft,
    sendingId,
    isQuotaFull,
    showsTakeAway: computed(
      () => (userLines.value >= TAKE_AWAY_FROM || isQuotaFull.value) && !sendingId.value,
    ),
    statusLine: computed(() =>
      isQuotaFull.value
        ? '今日试聊已满，点上方「带走继续聊」继续'
        : `试聊中 · 今日还可聊 ${remaining.value} 句`,
    ),
    openTrial,
    sendTrialMessage,
    closeTrial() {
      openId.value = ''
    },
    loadLogs(roles: PlazaRole[]) {
      for (const { id } of roles) storedLines(id)
    },
    trialLinesOf(role: PlazaRole): PlazaTrialMessage[] {
      const lines = conversations.get(role.id)
      // Shows a greeting for a role that has no lines yet, without storing it.
      return lines?.length ? lines : [greetingLine(role.id, role.greeting || trialGreetingFallback(role))]
    },
  }
}

export type Trial = ReturnType<typeof useTrial>
