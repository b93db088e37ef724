export const PHOTO_PREFIX = 'rerev_widget_photo_'

/** Where a photo widget stores its picture. */
export const photoKey = (blockId: string) => `${PHOTO_PREFIX}${blockId}` as const
