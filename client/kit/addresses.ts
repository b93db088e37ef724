const beginnings = {
  picture: /^(https?:\/\/|\/(?!\/)|blob:|data:image\/)/i,
  sound: /^(https?:\/\/|\/(?!\/)|blob:|data:audio\/)/i,
  link: /^(https?:\/\/|\/(?!\/))/i,
}

/**
 * Returns an untrusted address (message text, stored records, other people's characters) if it is safe to load as
 * `kind`; undefined for anything else, such as a script.
 */
export function safeAddress(address: unknown, kind: keyof typeof beginnings): string | undefined {
  return typeof address === 'string' && beginnings[kind].test(address) ? address : undefined
}

/** `url("…")` for a style value, or `none`. The address can't end the brackets and add styles of its own. */
export function cssUrl(address: unknown): string {
  const safe = safeAddress(address, 'picture')
  if (!safe) return 'none'
  const encoded = safe.replace(
    /["'()\\\s<>]/g,
    (char) => `%${char.charCodeAt(0).toString(16).padStart(2, '0')}`,
  )
  return `url(${encoded})`
}

/** For text and quoted attribute values. */
export const escapeMarkup = (text: string) => text.replace(/[&<>"']/g, (char) => `&#${char.charCodeAt(0)};`)
