export interface PlusItem {
  key: string
  label: string
  /** A name of the panel's icon table. */
  icon: string
}

export interface PlusAction extends PlusItem {
  run: () => unknown
}

/** What a one-to-one chat offers to give. */
export const givingActions = (
  openStarSender: (kind: 'transfer' | 'redpacket') => void,
  openGiftPanel: (tab: 'gift' | 'takeout') => void,
): PlusAction[] => [
  { key: 'transfer', label: '转账', icon: 'arrows-left-right', run: () => openStarSender('transfer') },
  { key: 'redpacket', label: '红包', icon: 'envelope-simple', run: () => openStarSender('redpacket') },
  { key: 'gift', label: '送礼', icon: 'gift', run: () => openGiftPanel('gift') },
  { key: 'takeout', label: '点外卖', icon: 'bowl-food', run: () => openGiftPanel('takeout') },
]

const PER_PAGE = 8

/** The items cut into pages; without items there is one empty page. */
export function pagesOf(items: readonly PlusItem[], perPage = PER_PAGE): PlusItem[][] {
  const size = Math.max(1, Math.floor(Number(perPage) || PER_PAGE))
  const count = Math.max(1, Math.ceil(items.length / size))
  return Array.from({ length: count }, (_, page) => items.slice(page * size, (page + 1) * size))
}
