import type { Context } from 'hono'
import type { LoginReply } from '../../../contract/account/account.ts'
import { beginLogin } from '../../guards/authentication.ts'
import type { Service } from '../../service.ts'
import type { Account } from '../../store/accounts/accounts.ts'
import type { Login } from '../../store/accounts/logins.ts'
import { bindings } from '../channels/bindings.ts'

/** Every login method ends here. The refresh token never leaves the service: the login cookie takes its place. */
export async function openLogin(
  c: Context,
  service: Service,
  account: Account,
  remembered = true,
): Promise<LoginReply> {
  const former = c.get('login') as Login | undefined
  // The browser's former login ends here, and with it the messengers that it bound for somebody else
  if (former && former.account_id !== account.id)
    bindings(service).endWithLogins(former.account_id, (login) => login === former.id)
  const token = await beginLogin(c, service, account.id, remembered)
  return {
    success: true,
    access_token: token,
    refresh_token: '',
    username: account.nickname || account.phone || account.email || '',
    phone: account.phone ?? '',
  }
}
