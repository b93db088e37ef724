import { onScopeDispose, type Ref, reactive } from 'vue'
import { fieldsOf, optionalNumber, optionalText, recordOf } from '../../../contract/fields.ts'
import { TOO_FEW_CREDITS } from '../../../contract/moneyReplies.ts'
import { PERSONA_PRICE } from '../../../contract/prices.ts'
import { NOT_PAID_TWICE, openRequests } from '../../shell/requests/openRequests.ts'
import { failureText } from '../../shell/requests/replies.ts'
import { raw, slow } from '../../shell/requests/requestTable.ts'
import { userStore } from '../../shell/stores/userStore.ts'
import { showPageNotice } from '../pageNotice.ts'
import { type AgentForm, fieldsFromPersona } from './agentForm.ts'

const PURPOSE = 'persona'

const requestPersona = raw(
  (description: string) => [
    'POST',
    '/api/agent/generate-persona',
    { description },
    { 'Idempotency-Key': openRequests.open(PURPOSE, description) },
  ],
  slow,
)

/** Has the service fill the form from a one-line description. */
export function usePersonaDraft(form: AgentForm, editingId: Ref<string>) {
  const lost = openRequests.find(PURPOSE)?.about ?? ''
  const state = reactive({ description: lost, isBusy: false, error: lost && NOT_PAID_TWICE })
  let isClosed = false
  onScopeDispose(() => {
    isClosed = true
  })

  async function generatePersona() {
    const description = state.description.trim()
    if (!description) return showPageNotice('请输入描述')
    if (state.isBusy) return // Each request is paid for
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
      openRequests.close(PURPOSE)
      const persona = reply.status === 'ok' && fieldsOf(reply.persona)
      const isShort = response.status === 403
      if (persona || isShort) userStore.credits = optionalNumber(reply.credits) ?? userStore.credits
      if (persona) {
        Object.assign(form, fieldsFromPersona(persona))
        showPageNotice(`✅ 已自动填充角色设定（消耗${PERSONA_PRICE}积分）`)
      } else state.error = optionalText(reply.error) ?? (isShort ? TOO_FEW_CREDITS : '生成失败')
    } catch (failure) {
      state.error = `网络错误: ${failureText(failure, '没有收到回应，请重试')}`
    } finally {
      state.isBusy = false
    }
  }

  return Object.assign(state, { generatePersona })
}
