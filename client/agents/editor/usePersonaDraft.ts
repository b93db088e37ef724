/*
 * Turns a short description into a paid request for a persona and writes the answer into the agent
 * form. The request is recorded as open until its answer has been handled here. A lost, late or
 * misplaced answer therefore leaves the record in place, and the next visit starts with its
 * description and a note.
 */
import { onScopeDispose, type Ref, reactive } from 'vue'
import { fieldsOf, optionalNumber, optionalText, recordOf } from '../../../contract/fields.ts'
import { TOO_FEW_CREDITS } from '../../../contract/money/moneyReplies.ts'
import { PERSONA_PRICE } from '../../../contract/money/prices.ts'
import { isLongText } from '../../kit/unsaved.ts'
import { askConfirm } from '../../shell/notices/notices.ts'
import { buys, NOT_PAID_TWICE, openRequests } from '../../shell/requests/openRequests.ts'
import { raw, slow } from '../../shell/requests/requestTable.ts'
import { userStore } from '../../shell/stores/userStore.ts'
import { showPageNotice } from '../pageNotice.ts'
import { type AgentForm, fieldsFromPersona } from './agentForm.ts'

const PURPOSE = 'persona'

const requestPersona = raw(
  (description: string) => [
    buys(PURPOSE, { about: description }),
    'POST',
    '/api/agent/generate-persona',
    { description },
  ],
  slow,
)

/** Has the service fill the form from a one-line description. */
export function usePersonaDraft(form: AgentForm, editingId: Ref<string>) {
  // An open request from an earlier visit brings back its description.
  const lost = openRequests.find(PURPOSE)?.about ?? ''
  const state = reactive({ description: lost, isBusy: false, error: lost && NOT_PAID_TWICE })
  // Remembers the last draft, so that replacing its unchanged texts needs no confirmation.
  let written: Partial<AgentForm> = {}
  let isClosed = false
  onScopeDispose(() => {
    isClosed = true
  })

  /** What the user wrote, and not an earlier draft. */
  const holdsOwnText = () =>
    (['setting', 'backstory', 'appearance'] as const).some(
      (field) => isLongText(form[field]) && form[field] !== written[field],
    )

  async function generatePersona() {
    const description = state.description.trim()
    if (!description) return showPageNotice('请输入描述')
    if (state.isBusy) return // Each request is paid for
    const question = '角色信息里写好的内容会被换成新起草的。'
    if (holdsOwnText() && !(await askConfirm(question, { title: '智能生成', danger: true }))) return
    // The user can open another agent during the slow request; the answer must not fill that one's
    // form.
    const owner = editingId.value
    Object.assign(state, { isBusy: true, error: '' })
    try {
      const response = await requestPersona(description)
      const reply = recordOf(await response.json())
      if (isClosed) return // The form is gone, so the answer is asked for again on the next visit
      if (owner !== editingId.value) {
        state.error = NOT_PAID_TWICE // The form holds another agent now
        return
      }
      // Comes after both early returns, which keep the request open so that its answer can still
      // be fetched.
      openRequests.close(PURPOSE)
      const persona = reply.status === 'ok' && fieldsOf(reply.persona)
      const isShort = response.status === 403
      // A refusal with status 403 can report the balance too. A reply without a number leaves the
      // known balance.
      if (persona || isShort) userStore.credits = optionalNumber(reply.credits) ?? userStore.credits
      if (persona) {
        written = fieldsFromPersona(persona)
        Object.assign(form, written)
        showPageNotice(`✅ 已自动填充角色设定（消耗${PERSONA_PRICE}积分）`)
      } else state.error = optionalText(reply.error) ?? (isShort ? TOO_FEW_CREDITS : '生成失败')
    } catch {
      // Also reached when the answer is not valid JSON; the request then stays open as well.
      state.error = `网络错误: ${NOT_PAID_TWICE}`
    } finally {
      state.isBusy = false
    }
  }

  return Object.assign(state, { generatePersona })
}
