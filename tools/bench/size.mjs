// JavaScript that a page loads before the user can use it: the login page, home and the heaviest screens.
import { sizeRows as allSizeRows } from '../sizes.mjs'

const SHOWN = 7

export const sizeRows = () => allSizeRows().filter((row, place) => place < SHOWN || row.value > row.limit)
