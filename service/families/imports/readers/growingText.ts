const BLOCK = 1000

/** A text made of many pieces. Added to one string, each piece would take more memory than its words do. */
export function growingText(separator = '') {
  const blocks: string[] = []
  let pieces: string[] = []
  return {
    add(piece: string) {
      if (pieces.push(piece) < BLOCK) return
      blocks.push(pieces.join(separator))
      pieces = []
    },
    toString: () => [...blocks, ...pieces].join(separator),
  }
}
