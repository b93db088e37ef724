/** An emoji ("🍜") or the name of its picture in the emoji set ("steaming-bowl"), alone or with options. */
export type EmojiPicture =
  | string
  | {
      emoji: string
      /** Width and height in pixels; 256 by default. */
      size?: number
      /** A colour that fills the square; transparent by default. */
      background?: string
      /** The share of the square that the emoji takes: 1 by default, 0.68 on a background. */
      scale?: number
    }

/**
 * The default export of a `*.pictures.ts` file: public address (not percent-encoded, ending in .svg, .png or .webp)
 * to picture. The build finds these files and draws what they list.
 */
export type EmojiPictures = Record<string, EmojiPicture>
