/*
 * Verifies a user's real name and keeps the status that the service reports. The status is loaded
 * at once and again after each attempt, and `status` is filled from that request, never from the
 * verification reply. `submit` checks the form, runs `verify` and lets a verified status outweigh
 * an error.
 */
import { reactive, ref, shallowRef } from 'vue'
import {
  checkResidentIdNumber,
  realNameProblem,
  realnameStatusOf,
} from '../../../contract/account/identity.ts'
import { recordOf, textOf } from '../../../contract/fields.ts'
import { takeVerifiedAge } from '../../shell/compliance/ageAnswer.ts'
import { apiClient } from '../../shell/requests/apiClient.ts'

function numberProblem(number: string) {
  if (!number) return '请填写身份证号'
  return checkResidentIdNumber(number) ? '' : '身份证号格式不正确，请核对（18位，含校验位）'
}

export function useRealname() {
  const status = shallowRef(realnameStatusOf({}))
  const form = reactive({ name: '', certNo: '', hasAgreed: false })
  const error = ref('')
  const isSubmitting = ref(false)

  async function load() {
    const reply = await apiClient.realnameStatus().catch(() => undefined)
    takeVerifiedAge(reply)
    status.value = realnameStatusOf(reply)
  }

  /** Gives the error line. */
  async function verify(name: string, certNo: string) {
    const reply = recordOf(await apiClient.realnameVerify({ name, certNo }))
    // 2 means that name and number don't match; any other code but 1 shows the service's own error
    // or a general text.
    if (reply.bizCode === 2) return '姓名与身份证号不一致，请核对后重试'
    if (reply.bizCode !== 1) return textOf(reply.error) || '认证服务暂时不可用，请稍后重试'
    await load()
    return status.value.verified ? '' : '认证成功但状态同步失败，请稍后刷新查看'
  }

  async function submit() {
    if (isSubmitting.value) return
    const name = form.name.trim()
    // A final "x" becomes "X" before the number is checked and sent.
    const certNo = form.certNo.trim().toUpperCase()
    // Shows one problem at a time: consent first, then the name, then the number.
    error.value = form.hasAgreed
      ? realNameProblem(name) || numberProblem(certNo)
      : '请先阅读并勾选同意《实名认证服务协议》'
    if (error.value) return
    isSubmitting.value = true
    const problem = await verify(name, certNo).catch(() => '认证失败，请稍后重试')
    if (problem) await load() // The answer may have got lost, or another device was faster
    error.value = status.value.verified ? '' : problem
    isSubmitting.value = false
  }

  void load()
  return { status, form, error, isSubmitting, submit }
}
