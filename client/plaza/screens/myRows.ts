/*
 * Turns the user's own works, favourites, history, owned characters and author subscriptions into
 * rows of one shape. myRows chooses the source by tab and maps its entries. Each row carries
 * closures that call back into the plaza with the entry it was built from, so whoever draws the
 * rows needs no knowledge of the tab. Nothing is kept between calls: the refs and the store are
 * read anew each time, and rows from an earlier call still hold the earlier entries.
 */
import { displayedAgent } from '../../../contract/characters/agent.ts'
import { type PlazaRole, plazaRoleOf, roleFolder } from '../../../contract/characters/plaza.ts'
import { firstCharacter } from '../../kit/firstCharacter.ts'
import { agentStore, isHiddenAgent } from '../../shell/stores/agentStore.ts'
import { browseAge, priceText } from '../data/labels.ts'
import { letterOf, plazaAssetUrl } from '../data/roles.ts'
import type { PlazaBrowseRecord } from '../data/usePlazaRecords.ts'
import type { Plaza } from '../usePlaza.ts'

/**
 * The literal values make up MyTab, and the switch in myRows has one case for each. A tab added
 * here needs a case there too, or myRows would end without a row list for it.
 */
export const myTabs = [
  { value: 'mine', label: '我的作品', empty: '还没有发布过角色', way: '去发布一个' },
  { value: 'fav', label: '收藏', empty: '还没有收藏的角色', way: '去广场逛逛' },
  { value: 'hist', label: '浏览过', empty: '暂无浏览记录', way: '去广场逛逛' },
  { value: 'owned', label: '已拥有', empty: '还没有已拥有角色', way: '去广场看看' },
  { value: 'subs', label: '订阅', empty: '还没有订阅作者', way: '去广场逛逛' },
] as const
export type MyTab = (typeof myTabs)[number]['value']

interface MyRow {
  /**
   * A role id, an agent id or a subscription's key, depending on the tab, so it is meant to be
   * unique within one tab, not across them.
   */
  key: string
  name: string
  picture: string
  letter: string
  meta: string
  /**
   * Set in the tab of own works alone, and there only while a role is pending or after it was
   * rejected.
   */
  warning?: string
  open: () => void
  /** By their labels. */
  actions: Record<string, () => void>
}

/** The characters that the user can talk to and publish. */
export const ownCharacters = () =>
  agentStore.agents.filter(({ id, slug }) => !isHiddenAgent(id || slug)).map(displayedAgent)

function reviewNote({ review_status, review_reason }: PlazaRole) {
  if (review_status === 'pending') return '审核中，通过后才会公开'
  // A rejected role with the reason 图片模糊 gives 未通过：图片模糊. With an empty reason the inner expression
  // is itself empty, so 未通过 stands alone without a dangling colon.
  return review_status === 'rejected' ? `未通过${review_reason && `：${review_reason}`}` : undefined
}

/**
 * Asks for three fields only, so that full roles and the slimmer browse records can share it.
 */
const headOf = (role: Pick<PlazaRole, 'id' | 'name' | 'avatar'>) => ({
  key: role.id,
  name: role.name,
  picture: plazaAssetUrl(role.avatar),
  letter: letterOf(role),
})

/** The rows of one tab of the my page. */
export function myRows(tab: MyTab, plaza: Plaza): MyRow[] {
  const { lists, records, download } = plaza

  /** A history record lacks author and data file, so a download from it would lack the persona. */
  function openRecord(record: PlazaBrowseRecord) {
    // A role that is loaded already is preferred because it has the fields that the record lacks.
    // The list is searched before the pool, so its copy wins when both hold the id.
    const listed = [...lists.list.value, ...lists.pool.value].find(({ id }) => id === record.id)
    // Otherwise the role is rebuilt from the record, with the data folder derived from the id. If
    // no role comes of it, opening the row does nothing.
    const role = listed ?? plazaRoleOf({ ...record, oss_path: roleFolder(record.id) })
    if (role) plaza.openDetail(role)
  }

  // The removal is spread last, so 查看 stays the first action and the tab's own action follows it.
  function recordRow(record: PlazaBrowseRecord, meta: string, removal: MyRow['actions']): MyRow {
    const open = () => openRecord(record)
    return {
      ...headOf(record),
      meta: `${priceText(record)} · ${meta}`,
      open,
      actions: { 查看: open, ...removal },
    }
  }

  switch (tab) {
    case 'mine':
      return lists.ownWorks.value.map((role) => ({
        ...headOf(role),
        meta: `${priceText(role)} · ↓ ${role.download_count}`,
        warning: reviewNote(role),
        open: () => plaza.openDetail(role, true),
        actions: { 编辑: () => plaza.editOwnRole(role), 删除: () => plaza.deleteOwnRole(role) },
      }))
    case 'fav':
      return records.favourites.value.map((record) =>
        recordRow(record, '已收藏', { 取消: () => records.removeFavourite(record.id) }),
      )
    case 'hist':
      return records.history.value.map((record) =>
        recordRow(record, `浏览于 ${browseAge(record.time)}`, {
          清记录: () => records.removeFromHistory(record.id),
        }),
      )
    case 'owned':
      return ownCharacters().map((agent) => {
        const { id: key, name, avatarImage } = agent
        const open = () => download.goChatWithRole(agent)
        // An empty name still needs a letter, hence the fixed character.
        const letter = firstCharacter(name) || '角'
        return {
          key,
          name,
          picture: avatarImage ?? '',
          letter,
          meta: '已拥有 · 可直接去聊',
          open,
          actions: { 去聊: open },
        }
      })
    case 'subs':
      return records.activeSubscriptions.value.map((subscription) => {
        // The same key identifies the row and is what unsubscribeAuthor gets, so it must stay the
        // subscription's own key.
        const { key, name, avatar } = subscription
        const open = () => plaza.openAuthorPage(subscription)
        return {
          key,
          name,
          picture: plazaAssetUrl(avatar),
          letter: firstCharacter(name) || '作',
          meta: '作者订阅 · 内测记录 · 暂不扣积分',
          open,
          actions: { 看作者: open, 取消: () => records.unsubscribeAuthor(key) },
        }
      })
  }
}
