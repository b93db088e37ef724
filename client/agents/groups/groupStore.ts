// All group chats of this device. They live outside the page, so a reply that ends after it has closed is kept.
import { shallowReactive, shallowRef } from 'vue'
import { listOf } from '../../../contract/fields.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { showPageNotice } from '../pageNotice.ts'
import { type GroupChat, type GroupMessage, groupOf } from './groupRecord.ts'

const GROUPS_KEY = 'wx_zq_groups'
const LAST_GROUP_KEY = 'wx_zq_last_group'
const DAMAGED_KEY = 'rerev_damaged_groups'
const MOST_MESSAGES = 500

export const groups = shallowRef<GroupChat[]>([])
/** The stored text as of the last read or write, to detect outside changes such as a restored backup. */
let storedText: string | undefined
/** The last "storage full" warning, so that it is shown only once. */
let warning = ''

/** Takes over the stored list when somebody else has changed it. */
export function loadGroups(): GroupChat[] {
  const text = deviceStorage.text(GROUPS_KEY)
  if (text !== storedText) {
    storedText = text
    const stored = deviceStorage.json(GROUPS_KEY)
    groups.value = listOf(stored, groupOf)
    const isWhole = Array.isArray(stored) && stored.length === groups.value.length
    if (text && !isWhole) deviceStorage.setText(DAMAGED_KEY, text)
  }
  return groups.value
}

export const findGroup = (id: string | undefined) => groups.value.find((group) => group.id === id)

const isEmbedded = (address: string) => address.startsWith('data:')

function write(list: unknown[]) {
  const text = JSON.stringify(list)
  if (!deviceStorage.setText(GROUPS_KEY, text)) return false
  storedText = text
  return true
}

/** Drops pictures, oldest first, until the list fits. If it never fits, all of them are kept. */
function writeWithFewerPictures() {
  const pictured = groups.value
    .flatMap(({ messages }) => messages.filter(({ images }) => images?.some(isEmbedded)))
    .sort((a, b) => a.timestamp - b.timestamp)
  const before = pictured.map(({ images }) => images)
  for (const message of pictured) {
    message.images = message.images?.filter((address) => !isEmbedded(address))
    if (write(groups.value)) return true
  }
  for (const [place, message] of pictured.entries()) message.images = before[place]
  return false
}

function warn(text: string) {
  if (text !== warning) showToast(text, 'error')
  warning = text
}

/** Caps and writes the whole list. After a refused write it stays in memory, and the next save tries again. */
export function saveGroups(): boolean {
  for (const group of groups.value) {
    if (group.messages.length <= MOST_MESSAGES) continue
    group.messages = group.messages.slice(-MOST_MESSAGES)
    if (!group._truncatedWarned) showPageNotice('已保留最近 500 条聊天记录，更早的已被清理')
    group._truncatedWarned = true
  }
  if (write(groups.value)) return true
  if (writeWithFewerPictures()) {
    warn('本机存储空间不足，已清理群聊里最早的图片')
    return true
  }
  console.error('保存群聊失败:', 'the storage refused the write')
  warn('本机存储空间不足，新的群聊记录暂时无法保存')
  return false
}

/** Calls a change done only when it will still be there after a restart. */
export const tellSaved = (done: string) => showPageNotice(saveGroups() ? done : '本机存储空间不足，没有保存')

export function appendMessages(group: GroupChat, ...added: GroupMessage[]) {
  group.messages = [...group.messages, ...added]
}

export function removeMessages(group: GroupChat, gone: GroupMessage[]) {
  group.messages = group.messages.filter((message) => !gone.includes(message))
}

/** Not stored yet: the caller tells whether that worked. */
export function addGroup(name: string): GroupChat {
  const createdAt = Date.now()
  const id = `g${createdAt}_${Math.random().toString(36).slice(2, 7)}`
  const group = shallowReactive<GroupChat>({ id, name, memberIds: [], messages: [], createdAt })
  groups.value = [...loadGroups(), group]
  return group
}

/** False, and the group stays, when the device refused to store the rest. */
export function removeGroup(id: string): boolean {
  const rest = loadGroups().filter((group) => group.id !== id)
  if (!write(rest)) return false
  groups.value = rest
  if (lastGroupId() === id) deviceStorage.remove(LAST_GROUP_KEY)
  return true
}

export const lastGroupId = () => deviceStorage.text(LAST_GROUP_KEY)
export const rememberLastGroup = (id: string) => void deviceStorage.setText(LAST_GROUP_KEY, id)
