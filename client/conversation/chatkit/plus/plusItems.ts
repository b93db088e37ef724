export interface PlusItem {
  key: string
  label: string
  /** A name of the panel's icon table. */
  icon: string
}

const PER_PAGE = 8

/** The items cut into pages; without items there is one empty page. */
export function pagesOf(items: readonly PlusItem[], perPage = PER_PAGE): PlusItem[][] {
  const size = Math.max(1, Math.floor(Number(perPage) || PER_PAGE))
  const count = Math.max(1, Math.ceil(items.length / size))
  return Array.from({ length: count }, (_, page) => items.slice(page * size, (page + 1) * size))
}
