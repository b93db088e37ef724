import { type Context, Hono } from 'hono'
import * as v from 'valibot'
import { messengerAddress } from '../../../contract/account/channels.ts'
import { LONGEST_MESSAGE } from '../../../contract/chat/chat.ts'
import { checkedForm } from '../../guards/checkedBody.ts'
import { Refusal } from '../../guards/refusal.ts'
import { trimmedUpTo } from '../../guards/schemas.ts'
import type { Service } from '../../service.ts'
import { messengerChats } from '../../store/chats/messengerChats.ts'
import { files } from '../../store/files.ts'
import { chatPage, endedPage, loginPage, pageHeaders } from './pages.ts'
import { messengerStandIn } from './standIn.ts'

const Message = v.object({ text: trimmedUpTo(LONGEST_MESSAGE) })

const secretOf = (c: Context) => c.req.param('secret') ?? ''
/**
 * The router hands out the parameter decoded, so it is encoded again before it goes into links and
 * redirects.
 */
const pageOf = (c: Context) => `${messengerAddress}/${encodeURIComponent(secretOf(c))}`

/** The stand-in's page. Whoever has read the QR code holds the secret in its address; no login is asked for. */
export function messengerPages(service: Service) {
  const standIn = messengerStandIn(service)
  const chats = service.store.use(messengerChats)
  const routes = new Hono()

  // For requests that make sense only with a bound chat. The page and the forms look the chat up
  // themselves, because they have an answer without one.
  function chatOf(c: Context) {
    const chat = standIn.chatOf(secretOf(c))
    if (!chat) throw new Refusal(404, '这个地址已失效')
    return chat
  }

  routes.get('/:secret', (c) => {
    const chat = standIn.chatOf(secretOf(c))
    if (chat) return c.html(chatPage(chat.kind, chats.lines(chat.address), pageOf(c)), 200, pageHeaders)
    const login = standIn.loginOf(secretOf(c))
    if (!login) {
      // A browser gets a readable page, any other client the usual refusal; both with status 404.
      if (c.req.header('accept')?.includes('text/html')) return c.html(endedPage(), 404, pageHeaders)
      throw new Refusal(404, '这个地址已失效')
    }
    // Opening the page counts as scanning. Only "wait" moves on, so that a reload in
    // "need_verifycode" doesn't take the number off the page.
    if (login.phase === 'wait') login.phase = 'scaned'
    return c.html(loginPage(login, pageOf(c)), 200, pageHeaders)
  })

  // The page reloads itself when this changes
  routes.get('/:secret/version', (c) => {
    const chat = standIn.chatOf(secretOf(c))
    // Follows the same order as the page, chat before login. One address may answer "scaned", then
    // "0" once bound, "41" after a line with that id, and "ended" after logging out.
    const version = chat ? (chats.lines(chat.address).at(-1)?.id ?? 0) : standIn.loginOf(secretOf(c))?.phase
    return c.text(String(version ?? 'ended'), 200, { 'cache-control': 'no-store' })
  })

  routes.get('/:secret/sound/:id', (c) => {
    const chat = chatOf(c)
    const id = c.req.param('id')
    // The id comes from the address, so it must belong to a line of this chat before the file is
    // read. Otherwise the secret of one chat would open other files of the account.
    const isOfChat = chats.lines(chat.address).some(({ sound }) => sound === id)
    const file = isOfChat && service.store.use(files).read(chat.account_id, id)
    if (!file) throw new Refusal(404, '没有这段语音')
    return c.body(file.bytes, 200, { 'content-type': file.type, 'cache-control': 'no-store' })
  })

  routes.post('/:secret/confirm', (c) => {
    // A second click finds no pending login any more and merely leads back to the page.
    const login = standIn.loginOf(secretOf(c))
    if (login) standIn.confirm(login)
    return c.redirect(pageOf(c), 303)
  })

  routes.post('/:secret/number', (c) => {
    const login = standIn.loginOf(secretOf(c))
    // The page offers this button for WeChat only; the check here holds for requests made without
    // it.
    if (login?.kind === 'wechat') login.phase = 'need_verifycode'
    return c.redirect(pageOf(c), 303)
  })

  routes.post('/:secret/send', async (c) => {
    const { text } = await checkedForm(c, Message)
    const chat = standIn.chatOf(secretOf(c))
    // A messenger doesn't wait for the answer
    if (chat && text) standIn.write(chat, text).catch(console.error)
    return c.redirect(pageOf(c), 303)
  })

  routes.post('/:secret/logout', (c) => {
    const chat = standIn.chatOf(secretOf(c))
    if (chat) standIn.logOut(chat)
    return c.redirect(pageOf(c), 303)
  })

  return routes
}
