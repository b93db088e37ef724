import { createHmac } from 'node:crypto'
import { createMiddleware } from 'hono/factory'
import { isSameSecret } from '../../digest.ts'
import type { AuthEnv } from '../../guards/authentication.ts'
import { Refusal } from '../../guards/refusal.ts'
import type { Service } from '../../service.ts'
import { plazaRoles, type StoredRole } from '../../store/characters/plazaRoles.ts'
import { secrets } from '../../store/secrets.ts'

/**
 * A UUID, or a time and six random characters in base 36. A download saves an agent under the role's id, so an id must
 * not be able to pass for one of the user's own agents ("a" and a time) or for a built-in character.
 */
const NEW_ID = /^(?:[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}|(?!a\d+$)[\da-z]{14,15})$/

/** Who may see a role, and who may change it. */
export function roleAccess({ store }: Service) {
  const roles = store.use(plazaRoles)

  /** From the row's id, which is never used twice: the token of a deleted role doesn't open its successor. */
  const tokenOf = ({ id }: StoredRole) =>
    createHmac('sha256', store.use(secrets).of('plaza')).update(String(id)).digest('base64url')

  const isOwner = (role: StoredRole, account: number, token: string) =>
    role.account === account || isSameSecret(token, tokenOf(role))

  return {
    tokenOf,
    /** A public role, or one of the account's own. */
    visibleRole(publicId: string, account: number | undefined) {
      const role = roles.find(publicId)
      if (role && (role.review.status === 'approved' || role.account === account)) return role
      throw new Refusal(404, '角色不存在或已下架')
    },
    /** The role that may be replaced or deleted under this id; undefined when the id is free for a new one. */
    writableRole(publicId: string, account: number, token: string) {
      const role = roles.find(publicId)
      if (role && !isOwner(role, account, token)) throw new Refusal(403, '只有作者本人可以修改这个角色')
      if (!role && !NEW_ID.test(publicId)) throw new Refusal(400, '角色编号不合法')
      return role
    },
  }
}

/** For the storage's paths of a role's files: while the role isn't public, they are there for its author alone. */
export function roleFileGuard(service: Service) {
  const access = roleAccess(service)
  return createMiddleware<AuthEnv>(async (c, next) => {
    access.visibleRole(c.req.param('id') ?? '', c.get('account'))
    await next()
  })
}
