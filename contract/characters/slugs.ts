/** The character that comes with the system. */
export const officialSlug = 'zoririduv'

/** The slug for a name. One without a usable character gets a slug of the time. */
export function deriveSlug(name: string, now = Date.now()): string {
  const slug = name
    .trim()
    .toLowerCase()
    .replace(/\s+/g, '-')
    .replace(/[^\w\u4e00-\u9fff-]/g, '')
  return slug || `ex-${now}`
}

/** The slug itself, else the first of "<slug>-2", "<slug>-3" … that is free. */
export function freeSlug(slug: string, isTaken: (slug: string) => boolean): string {
  let free = slug
  for (let number = 2; isTaken(free); number++) free = `${slug}-${number}`
  return free
}
