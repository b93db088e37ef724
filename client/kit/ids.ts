/** A new id, such as "cv-1767225600000k3j9x2": the kind, the moment and a random tail. */
export const newId = (prefix: string) => `${prefix}${Date.now()}${Math.random().toString(36).slice(2, 8)}`
