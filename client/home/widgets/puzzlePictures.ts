import cover from './puzzle-cover.jpg?inline'

/** JPEG data addresses. The first is the cover of the puzzle tile. */
export const puzzlePictures: readonly string[] = [cover]
