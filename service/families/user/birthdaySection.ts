import type { Service } from '../../service.ts'
import { profiles } from '../../store/accounts/profiles.ts'
import { localDay } from '../../store/localTime.ts'
import type { PromptSection } from '../../writer/scene.ts'

/** The birthday reminder that the profile form promises. The date and the year never reach a model. */
export function birthdaySection(
  { store, now }: Service,
  { account }: { account: number },
): PromptSection | undefined {
  if (!store.use(profiles).isBirthday(account, localDay(now()))) return
  return { title: '今天的日子', text: '今天是对方的生日。还没祝福过的话，用你自己的方式祝福一次。' }
}
