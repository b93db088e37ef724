// JavaScript that a page loads before the user can use it: the login page, home, each screen's first visit, the games.
export { sizeRows } from '../sizes.mjs'
