import { createHash } from 'node:crypto'
import { html, raw } from 'hono/html'
import type { ChannelKind } from '../../../contract/account/channels.ts'
import { LONGEST_MESSAGE } from '../../../contract/chat/chat.ts'
import type { MessengerLine } from '../../store/chats/messengerChats.ts'
import type { PendingLogin } from './standIn.ts'

const titles = { wechat: '模拟微信', qq: '模拟 QQ' }

/** Reloads when there is something new, but not while the user types or listens. */
const script = `
const { version } = document.body.dataset
if (version) setInterval(async () => {
  const latest = await fetch(location.pathname + '/version').then((r) => r.text(), () => version)
  const isBusy = document.querySelector('input')?.value || [...document.querySelectorAll('audio')].some((a) => !a.paused)
  if (latest !== version && !isBusy) location.reload()
}, 1000)`

/**
 * The policy admits one inline script, by the hash of the same string that the frame embeds. The
 * script must stand between its tags unchanged; even an added space would make the browser refuse
 * it. `connect-src` lets the script poll, and `media-src` lets the players fetch sounds.
 */
export const pageHeaders = {
  'cache-control': 'no-store',
  'referrer-policy': 'same-origin',
  'content-security-policy': [
    "default-src 'none'; style-src 'unsafe-inline'; img-src data:; media-src 'self'; connect-src 'self'",
    `script-src 'sha256-${createHash('sha256').update(script).digest('base64')}'`,
    "form-action 'self'; frame-ancestors 'none'",
  ].join('; '),
}

/**
 * Values set in with `html` are escaped. Only the constant script goes through `raw`, since
 * escaping its quotes and arrows would break it and its hash. In the browser the version is a
 * string, so the 0 of a chat without lines arrives as "0", which is truthy, and polling runs there
 * too.
 */
const page = (title: string, version: string | number, content: unknown) =>
  html`<!doctype html>
    <html lang="zh-CN">
      <meta charset="utf-8" />
      <meta name="viewport" content="width=device-width, initial-scale=1" />
      <link rel="icon" href="data:," />
      <title>${title}</title>
      <style>
        :root { color-scheme: light dark; font: 16px/1.6 system-ui, sans-serif; }
        body { display: flex; flex-direction: column; gap: 12px; box-sizing: border-box; max-width: 440px; height: 100dvh; margin: auto; padding: 20px; }
        h1, p { margin: 0; font-size: inherit; }
        h1 { font-size: 20px; }
        small { color: color-mix(in srgb, CanvasText 70%, Canvas); }
        form { display: flex; gap: 8px; }
        button, input { box-sizing: border-box; height: 44px; padding: 0 18px; border: 1px solid GrayText; border-radius: 22px; background: none; color: inherit; font: inherit; }
        input { flex: 1; min-width: 0; }
        audio { display: block; max-width: 100%; }
        .main { border: 0; background: CanvasText; color: Canvas; }
        .plain { margin: auto; border: 0; color: color-mix(in srgb, CanvasText 70%, Canvas); font-size: 14px; }
        .number { font-size: 40px; letter-spacing: 6px; }
        .lines { flex: 1; display: flex; flex-direction: column-reverse; gap: 8px; margin: 0; padding: 0; overflow-y: auto; list-style: none; }
        .line { align-self: start; max-width: 78%; padding: 8px 14px; border-radius: 16px; background: #8882; overflow-wrap: anywhere; white-space: pre-wrap; }
        .own { align-self: end; background: #3a85; }
      </style>
      <body data-version="${version}">
        <h1>${title}</h1>
        <small>这是模拟页面，没有连接真实的微信或 QQ。角色的回复是真的，照常扣积分；请勿把本页地址给别人。</small>
        ${content}
        ${raw(`<script>${script}</script>`)}
      </body>
    </html>`

export const endedPage = () =>
  page('地址已失效', '', html`<p>二维码已过期，或绑定已解除。请回到应用重新扫码。</p>`)

/**
 * The phase serves as version. A page drawn in "scaned" reloads when the phase turns to
 * "need_verifycode", and again after confirmation, when the version route answers with a line's id
 * or 0.
 */
export function loginPage({ kind, phase, number }: PendingLogin, address: string) {
  const content =
    phase === 'need_verifycode'
      ? html`<p>请回到应用，填入这个验证码：</p><p class="number">${number}</p>`
      : html`<p>确认后，就能在这个页面和角色聊天。</p>
          <form method="post" action="${address}/confirm">
            <button class="main">确认绑定</button>
            ${kind === 'wechat' && html`<button formaction="${address}/number">改用验证码</button>`}
          </form>`
  return page(titles[kind], phase, content)
}

export function chatPage(kind: ChannelKind, lines: MessengerLine[], address: string) {
  // `lines` is ordered oldest first. The list is drawn with `column-reverse`, so the newest has to
  // come first in the markup to appear at the bottom, where scrolling also starts.
  const drawn = lines.toReversed().map(({ is_own, text, sound }) => {
    const player = sound && html`<audio controls preload="none" src="${address}/sound/${sound}"></audio>`
    return html`<li class="line ${is_own ? 'own' : ''}">${player}${text}</li>`
  })
  // The id of the newest line is the version, 0 without lines. If the last line drawn has id 41
  // and a reply is stored as 42, the next poll sees "42" and reloads.
  return page(
    titles[kind],
    lines.at(-1)?.id ?? 0,
    html`<ul class="lines" tabindex="0">${drawn}</ul>
      <form method="post" action="${address}/send" enctype="multipart/form-data">
        <input name="text" aria-label="消息" placeholder="已绑定，发一句试试" maxlength="${LONGEST_MESSAGE}" autocomplete="off" required autofocus />
        <button class="main">发送</button>
      </form>
      <form method="post" action="${address}/logout"><button class="plain">退出登录</button></form>`,
  )
}
