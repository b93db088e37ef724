import { idOf, recordOf, textOf } from '../../../contract/fields.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { askConsent, recordConsent } from '../../shell/compliance/consentLog.ts'
import { askOnce } from '../../shell/requests/send.ts'
import { cachedProfile, changeCachedProfile } from '../../shell/stores/profileCache.ts'

const CONSENT_ITEM = 'voice_clone_upload'

function creatorIdentity() {
  const profiles = [cachedProfile(), recordOf(deviceStorage.json('zq_user_profile')).data]
  const names = profiles.map(recordOf).map(({ phone, nickname }) => idOf(phone) || textOf(nickname))
  return names.find(Boolean) ?? deviceStorage.text('mi_username') ?? ''
}

/** Who a request says it comes from. */
export const creatorName = () => creatorIdentity() || '匿名'

/** Completes the cached profile with the account's phone number. Never rejects. */
export async function fetchProfilePhone() {
  if (cachedProfile().phone) return
  try {
    const reply = await askOnce('GET', '/api/server/profile')
    const profile = recordOf(reply.profile)
    const phone = idOf(profile.phone) || idOf(reply.phone)
    const nickname = textOf(profile.name) || textOf(profile.nickname) || creatorIdentity()
    if (phone) changeCachedProfile({ nickname, phone })
  } catch {
    // The nickname will do
  }
}

/** Asks for consent and records it, every time a voice is made public. */
export async function agreesToPublish() {
  const { ok } = await askConsent(CONSENT_ITEM, {
    title: '音色公开授权确认',
    body: [
      '你上传的音色（含克隆音色）属于你的敏感个人信息（声纹）。公开后，平台内其他用户将可以听到、下载并使用该音色，用于角色语音与AI合成播报。',
      '请确认该音色为你本人声音或你已获得权利人授权，且你愿意将其公开供平台及其他用户使用。',
    ].join('\n'),
    checkboxText: '我单独同意并授权（未勾选将无法上传音色）',
  })
  if (ok) recordConsent(CONSENT_ITEM)
  return ok
}
