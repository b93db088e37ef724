import { PANEL_WORD, panelCommands } from '../../../contract/account/channels.ts'
import type { Service } from '../../service.ts'
import { characters, type StoredCharacter } from '../../store/characters/characters.ts'
import { type Channel, channels } from '../../store/chats/channels.ts'
import { bindings, canSpeak, speaks } from './bindings.ts'

/** A panel that the user walks away from closes, so that it doesn't swallow a later message. */
const OPEN_MS = 5 * 60_000

interface Visit {
  until: number
  /** The characters as they were numbered, while one is being chosen. */
  listed?: StoredCharacter[]
}

const onOrOff = (isOn: boolean) => (isOn ? '开' : '关')

/** The menu inside a messenger's chat. Its commands are free and never reach the character. */
export function controlPanel(service: Service) {
  const { store, now } = service
  const records = store.use(channels)
  const people = store.use(characters)
  const bound = bindings(service)
  const visits = new Map<number, Visit>()

  /** The switches that the current character allows, with their values. */
  function switchesOf(channel: Channel) {
    const role = bound.roleOf(channel)
    return {
      role,
      voice: role && canSpeak(channel, role) ? speaks(channel, role) : undefined,
      whole: role && !role.isOfficial ? !bound.splits(channel, role) : undefined,
    }
  }

  function menu({ account_id, kind }: Channel, news?: string) {
    const { role, voice, whole } = switchesOf(records.of(account_id, kind))
    return [
      news,
      `【${PANEL_WORD}】当前角色：${role?.name ?? '未选'}`,
      `· ${panelCommands.role}`,
      voice !== undefined && `· ${panelCommands.voice}（现在${onOrOff(voice)}）`,
      whole !== undefined && `· ${panelCommands.whole}（现在${onOrOff(whole)}）`,
      `· ${panelCommands.exit}`,
    ]
      .filter(Boolean)
      .join('\n')
  }

  function choose(channel: Channel, visit: Visit, listed: StoredCharacter[], text: string) {
    const named = listed.find(({ name }) => name === text) ?? listed[Number(text) - 1]
    const role = named && people.byId(named.id)
    if (!role) return `没有这个角色。回序号或名字，或发「${panelCommands.exit}」。`
    visit.listed = undefined
    // On QQ the voice setting is per character, so that the next one isn't spoken, and charged for, without being asked
    const voice = channel.kind === 'qq' && role.id !== channel.character_id ? null : channel.speaks
    records.change(channel.id, { character_id: role.id, speaks: voice })
    return menu(channel, `已切换到「${role.name}」`)
  }

  function run(channel: Channel, visit: Visit, text: string) {
    const { voice, whole } = switchesOf(channel)
    if (text === panelCommands.role) {
      visit.listed = people.list(channel.account_id)
      return ['回序号或直接打名字：', ...visit.listed.map(({ name }, place) => `${place + 1}. ${name}`)].join(
        '\n',
      )
    }
    if (text === panelCommands.voice && voice !== undefined) {
      records.change(channel.id, { speaks: Number(!voice) })
      return menu(channel, voice ? '已关闭语音回复' : '已开启语音回复')
    }
    if (text === panelCommands.whole && whole !== undefined) {
      records.change(channel.id, { splits: Number(whole) })
      return menu(channel, whole ? '已改为拆开发送' : '已改为整段一条')
    }
    return visit.listed ? choose(channel, visit, visit.listed, text) : menu(channel, '请发下面的一条指令：')
  }

  /** The panel's answer; undefined when the text is meant for the character. */
  return (channel: Channel, text: string): string | undefined => {
    if (text === PANEL_WORD) {
      visits.set(channel.id, { until: now() + OPEN_MS })
      return menu(channel)
    }
    const visit = visits.get(channel.id)
    if (!visit || visit.until <= now()) return
    if (text === panelCommands.exit) {
      visits.delete(channel.id)
      return '已退出，可以继续聊天了。'
    }
    visit.until = now() + OPEN_MS
    return run(channel, visit, text)
  }
}
