const kinds = [
  { type: 'image/png', ending: 'png', begins: /^\x89PNG\r\n/ },
  { type: 'image/jpeg', ending: 'jpg', begins: /^\xff\xd8\xff/ },
  { type: 'image/gif', ending: 'gif', begins: /^GIF8[79]a/ },
  { type: 'image/webp', ending: 'webp', begins: /^RIFF[\s\S]{4}WEBP/ },
]

/**
 * What kind of picture an upload really is, whatever its name says; undefined for anything else. SVG isn't among them:
 * it can carry scripts.
 */
export function pictureKind(bytes: Uint8Array) {
  const start = String.fromCharCode(...bytes.subarray(0, 16))
  return kinds.find(({ begins }) => begins.test(start))
}

/** The file ending for a picture's media type. */
export const pictureEnding = (mediaType: string) => kinds.find(({ type }) => type === mediaType)?.ending
