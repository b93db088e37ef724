/*
 * Loads the user's invite code and the people who registered with it, and copies the code to the
 * clipboard. The code is read first, and without one the list of invitees isn't requested.
 */
import { reactive, ref, shallowRef } from 'vue'
import { listOf, numberOf, recordOf, textOf } from '../../../contract/fields.ts'
import { copyText } from '../../kit/clipboard.ts'
import { useTimeout } from '../../kit/useTimeout.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { loadQuietly } from '../creditsRequest.ts'

const COPIED_MS = 2000

interface InviteCodeInfo {
  code: string
  /** How many have registered with the code. */
  count: number
}

type InviteStats = { name: string; time: string }[]

/**
 * Short names keep one character, so 小满 becomes 小****. From 7 characters on, the first three and
 * the last two stay, and from 11 on the last four: 13800000000 becomes 138****0000.
 */
function maskedName(name: string) {
  if (!name) return '已邀请用户'
  if (name.length < 7) return `${name[0]}****`
  return `${name.slice(0, 3)}****${name.slice(name.length >= 11 ? -4 : -2)}`
}

export function useInvites() {
  const info = ref<InviteCodeInfo>()
  const invitees = shallowRef<InviteStats>([])
  const isCopied = ref(false)
  const timer = useTimeout()

  async function load() {
    const own = await loadQuietly('/api/afdian/invite/my-code')
    if (!own.invite_code) return
    info.value = { code: textOf(own.invite_code), count: numberOf(own.invited_count, 0) }
    const stats = await loadQuietly('/api/afdian/invite/stats')
    invitees.value = listOf(stats.invitees, (entry) => {
      const { username, time } = recordOf(entry)
      // Masked before it is stored, so the state handed to the screen never holds the full name.
      return { name: maskedName(textOf(username)), time: textOf(time) }
    })
  }

  async function copy() {
    if (!info.value) return
    // A failed copy also takes back the mark of an earlier successful one.
    isCopied.value = await copyText(info.value.code)
    if (!isCopied.value) return showToast('复制失败', 'error')
    timer.start(COPIED_MS, () => {
      isCopied.value = false
    })
  }
  return reactive({ info, invitees, isCopied, load, copy })
}

export type Invites = ReturnType<typeof useInvites>
