/**
 * Lists the seeded games and gives each the HTML page named after its id: `stars` takes
 * `./stars.html`, and a missing page becomes an empty string.
 */
const pages = import.meta.glob<string>('./*.html', { query: '?raw', import: 'default', eager: true })

/** The games that the storage stand-in offers for download. */
export const seededGames = [
  {
    id: 'lanterns',
    name: '熄灯',
    desc: '点一盏，邻灯跟着变',
    cat: '益智',
    emoji: '🏮',
    bg: 'linear-gradient(135deg, #F6C177, #D9764A)',
  },
  {
    id: 'stars',
    name: '摘星星',
    desc: '二十秒，看你摘几颗',
    cat: '街机',
    emoji: '⭐',
    bg: 'linear-gradient(135deg, #5B6FC9, #27306B)',
  },
].map((game) => ({ ...game, page: pages[`./${game.id}.html`] ?? '' }))
