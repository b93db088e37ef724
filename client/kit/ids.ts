/** Letters and digits from the secure random source. Not `randomUUID`: pages served over plain HTTP lack it. */
const randomText = (length: number) =>
  Array.from(crypto.getRandomValues(new Uint32Array(length)), (number) => (number % 36).toString(36)).join('')

/** A new id, such as "cv-1767225600000k3j9x2": the kind, the moment and a random tail. */
export const newId = (prefix: string) => `${prefix}${Date.now()}${randomText(6)}`

/** A key that nobody can guess. */
export const newKey = (prefix: string) => `${prefix}${randomText(25)}`
