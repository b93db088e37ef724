import type { ActivityPrize } from './prizes.ts'

export interface OddsLine {
  label: string
  colour: string
  /** With its percent sign; empty when the odds are unknown. */
  share: string
}

const rarityDots = { epic: '#9B59B6', rare: '#FFC107', common: '#FF9F43' }
const PLAIN_DOT = '#D8D8D8'

const groups = [
  { names: ['徽章·点幸运'], colour: '#111111' },
  { names: ['50 积分'], colour: '#B8860B' },
  { names: ['20 积分', '10 积分'], colour: '#FF9F43' },
  { names: ['5 积分', '3 积分', '1 积分', '不高兴参与'], colour: PLAIN_DOT },
]

/** The lottery panel's list: each prize, in whole percent. */
export const oddsByPrize = (prizes: ActivityPrize[]): OddsLine[] =>
  prizes.map(({ name, color, rarity, probability }) => ({
    label: name,
    colour: color || rarityDots[rarity],
    share: probability === undefined ? '' : `${Math.round(probability * 100)}%`,
  }))

function lineOf(label: string, colour: string, members: ActivityPrize[]): OddsLine {
  const chance = members.reduce((sum, { probability = 0 }) => sum + probability, 0)
  return { label, colour, share: `${Math.round(chance * 1000) / 10}%` }
}

/** The spin page's list: the usual prizes in groups, then every other by itself. */
export function oddsGroups(prizes: ActivityPrize[]): OddsLine[] {
  const grouped = groups.flatMap(({ names, colour }) => {
    const members = prizes.filter(({ name }) => names.includes(name))
    return members.length ? [lineOf(names.join(' · '), colour, members)] : []
  })
  const others = prizes.filter(({ name }) => !groups.some(({ names }) => names.includes(name)))
  return [...grouped, ...others.map((prize) => lineOf(prize.name, prize.color || PLAIN_DOT, [prize]))]
}
