import { rm } from 'node:fs/promises'
import { Readable } from 'node:stream'
import { Hono } from 'hono'
import * as v from 'valibot'
import { endLogin, loggedIn } from '../../guards/authentication.ts'
import { checkedBody, checkedForm } from '../../guards/checkedBody.ts'
import { backupCloud } from '../../outside/backupCloud.ts'
import { forgetTexts } from '../../outside/outbox.ts'
import { seedOfficialCharacter } from '../../seeds/characters.ts'
import type { Service } from '../../service.ts'
import { accounts } from '../../store/accounts/accounts.ts'
import { erasure } from '../../store/archive/erasure.ts'
import { incomingFolder } from '../../store/archive/restoration.ts'
import { chatTables, longTables } from '../../store/archive/tableRules.ts'
import { characters } from '../../store/characters/characters.ts'
import { localTime } from '../../store/localTime.ts'
import { conversations } from '../chat/conversations.ts'
import { bytesOf } from '../imports/breathe.ts'
import { roleFiles } from '../plaza/roleFiles.ts'
import { restoreArchive, writeArchive } from './archive.ts'
import { oneAtATime } from './oneAtATime.ts'

const Upload = v.object({ file: v.file() })
const Confirmed = v.object({ confirm: v.literal(true) })

/** Under /api/user/: an account's data as a whole. */
export function accountData(service: Service) {
  const { store, now } = service
  const inTurn = store.use(oneAtATime)
  const erase = store.use(erasure)
  const routes = new Hono<{ Variables: { account: number } }>()

  routes.get('/export/file', loggedIn, (c) => {
    const name = `rerev_backup_${localTime(now()).replace(' ', '_').replaceAll(':', '')}.json`
    const document = Readable.from(writeArchive(service, c.get('account')), { objectMode: false })
    return c.body(Readable.toWeb(document) as ReadableStream, 200, {
      'content-type': 'application/json; charset=utf-8',
      'content-disposition': `attachment; filename="${name}"`,
      'cache-control': 'no-store',
    })
  })

  routes.post('/import', loggedIn, inTurn, async (c) => {
    const { file } = await checkedForm(c, Upload, { error: '请选择备份文件' })
    const { personas, messages, blocked } = await restoreArchive(
      service,
      c.get('account'),
      Buffer.from((await bytesOf(file)).buffer),
    )
    return c.json({ ok: true, personas, messages, blocked })
  })

  /** Replies that are still being written were paid for. */
  function withdrawReplies(account: number) {
    for (const character of store.use(characters).list(account)) conversations(service).withdraw(character)
  }

  /** `tables` are emptied first, as far as they are long. One page reads a failure from `error`, another from `failed`. */
  async function erased(account: number, tables: string[], text: string, finish: () => object) {
    try {
      withdrawReplies(account)
      await erase.emptyLongTables(account, tables)
      const outcome = store.transaction(() => {
        withdrawReplies(account) // Another may have begun meanwhile
        return finish()
      })
      return Response.json({ ok: true, failed: [], ...outcome })
    } catch (failure) {
      console.error(failure)
      return Response.json({ ok: false, error: text, failed: [{ error: text }] }, { status: 500 })
    }
  }

  routes.delete('/clear-all', loggedIn, inTurn, (c) => {
    const account = c.get('account')
    const cleared = erase.talkedTo(account)
    return erased(account, chatTables, '清除失败，请重试', () => {
      erase.clearChats(account)
      return { cleared }
    })
  })

  routes.delete('/reset', loggedIn, inTurn, (c) =>
    erased(c.get('account'), longTables, '重置失败，请重试', () => {
      erase.reset(c.get('account'))
      seedOfficialCharacter(service, c.get('account'))
      return {}
    }),
  )

  routes.post('/wipe-local', loggedIn, inTurn, async (c) => {
    await checkedBody(c, Confirmed)
    await erase.emptyLongTables(c.get('account'))
    erase.wipe(c.get('account'))
    return c.json({ ok: true, message: '本机数据已清除' })
  })

  routes.post('/delete-account', loggedIn, inTurn, async (c) => {
    await checkedBody(c, Confirmed)
    const account = c.get('account')
    // The cloud first: should that fail, there is still an account with which to try again
    await backupCloud(service, account).removeAll()
    await rm(incomingFolder(store, account), { recursive: true, force: true })
    await erase.emptyLongTables(account)
    const { phone, email } = store.use(accounts).byId(account) ?? {}
    forgetTexts(service, [phone ?? [], email ?? []].flat())
    store.use(accounts).remove(account)
    roleFiles(service).forgetAccount(account)
    store.emptyLog()
    endLogin(c, service, undefined)
    return c.json({ ok: true, success: true, local_wipe: true, local_wipe_message: '' }, 200, {
      'cache-control': 'no-store',
    })
  })

  return routes
}
