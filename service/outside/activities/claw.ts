import { Hono } from 'hono'
import * as v from 'valibot'
import { CLAW_TIERS, FRAGMENTS_PER_PET, tierOfMachine } from '../../../contract/money/clawTiers.ts'
import type { ClawClaimResult, ClawPlayResult, SentPrize } from '../../../contract/play/activities.ts'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedBody } from '../../guards/checkedBody.ts'
import { Refusal } from '../../guards/refusal.ts'
import { paidWork } from '../../money/paidWork.ts'
import type { Service } from '../../service.ts'
import { usage } from '../../store/accounts/usage.ts'
import type { ActivityOf } from '../../store/activities/activities.ts'
import { type ClawPlayer, clawPlayers } from '../../store/activities/clawPlayers.ts'
import { type ActivityEnv, activityBooks, drawIndex } from './books.ts'

type Machine = ActivityOf<'claw'>

const Coins = v.object({ coins: v.pipe(v.number(), v.integer(), v.minValue(1), v.maxValue(99)) })
// The client also sends `mode` and `unlocked`, but the machine's settings and the stored data decide both
const Play = v.object({ dry: v.optional(v.boolean()) })
const Claim = v.object({ toy_index: v.pipe(v.number(), v.integer(), v.minValue(0)) })

const tiersBelow = ({ id }: Machine) => CLAW_TIERS.indexOf(tierOfMachine(id))

const isFragment = (prize?: SentPrize) => prize?.type === 'fragment'

/** Plays left until a fragment is guaranteed; 0 without a guarantee. */
const playsToGuarantee = ({ config }: Machine, drySpell: number) =>
  config.guarantee > 0 ? Math.max(1, config.guarantee - drySpell) : 0

/**
 * The prize that the next play is for. The dive begins with the press, so a target is drawn ahead for the player to aim
 * at, and it stays until it is caught: asking again or missing on purpose brings no better one.
 */
function nextTarget(machine: Machine, { target, dry_spell }: ClawPlayer): number {
  const { prizes } = machine
  const isFragmentDue = playsToGuarantee(machine, dry_spell) === 1 && prizes.some(isFragment)
  const isEligible = (prize?: SentPrize) => !!prize && (!isFragmentDue || isFragment(prize))
  if (target !== null && isEligible(prizes[target])) return target
  const odds = prizes.map((prize) => (isEligible(prize) ? prize : { ...prize, probability: 0 }))
  return drawIndex(odds, Math.random())
}

/** The claw machines: credits buy coins, a coin buys a play, and a play pays when its target is delivered. */
export function claw(service: Service) {
  const books = activityBooks(service)
  const players = service.store.use(clawPlayers)
  const pay = paidWork(service)

  /** Pets are unlocked on the device; the service checks that enough fragments were won for the lower tiers. */
  function openMachine(account: number, id: string) {
    const machine = books.running(id, 'claw')
    if (players.fragmentsWon(account) < tiersBelow(machine) * FRAGMENTS_PER_PET)
      throw new Refusal(403, '请先解锁上一级桌宠')
    return machine
  }

  function checkLimit({ config }: Machine, plays: number) {
    if (config.max_spins > 0 && plays > config.max_spins) throw new Refusal(409, '剩余次数不足')
  }

  /** Pays the prize at `index`, and notes it in `player`. */
  function settle(account: number, machine: Machine, player: ClawPlayer, index: number) {
    const prize = machine.prizes[index]
    player.target = null
    if (!prize) return { won: false }
    books.award(account, machine, prize)
    if (prize.type === 'none') return { won: false }
    const gain = isFragment(prize) ? (prize.amount ?? 0) : 0
    player.wins++
    player.fragments += gain
    if (gain > 0) player.dry_spell = 0
    return { won: true, prize, fragment_gain: gain }
  }

  function play(account: number, machine: Machine, player: ClawPlayer): ClawPlayResult {
    checkLimit(machine, player.plays + 1)
    if (player.coins < 1) return { success: false, need_coins: true, error: '请先投币' }
    const { mode } = machine.config
    const target = nextTarget(machine, player)
    player.coins--
    player.plays++
    player.dry_spell++
    player.target = target
    player.outstanding = mode === 'target' ? target : null
    const outcome = mode === 'auto' ? settle(account, machine, player, target) : {}
    players.save(account, machine.id, player)
    books.join(account, machine.id)
    service.store.use(usage).count(account, 'claw', service.now())
    // A claim doesn't update the countdown on screen, so this assumes that the target is caught
    const guarantee_count = playsToGuarantee(
      machine,
      isFragment(machine.prizes[target]) ? 0 : player.dry_spell,
    )
    return { success: true, mode, target_index: target, coins: player.coins, guarantee_count, ...outcome }
  }

  function preview(account: number, machine: Machine, player: ClawPlayer): ClawPlayResult {
    const { mode } = machine.config
    if (mode === 'auto') return { success: true, mode }
    const target = nextTarget(machine, player)
    players.save(account, machine.id, { ...player, target })
    return { success: true, mode, target_index: target }
  }

  return new Hono<ActivityEnv>()
    .get('/:id/claw-config', loggedIn, (c) => {
      const machine = books.find(c.req.param('id'), 'claw')
      const { plays, wins, dry_spell } = players.of(c.get('account'), machine.id)
      const config = { ...machine.config, guarantee: playsToGuarantee(machine, dry_spell) }
      return c.json({
        success: true,
        config,
        prizes: machine.prizes,
        spin_count: plays,
        play_count: plays,
        win_count: wins,
      })
    })
    .get('/:id/claw/my-count', loggedIn, (c) => {
      const { plays, wins } = players.of(c.get('account'), books.find(c.req.param('id'), 'claw').id)
      return c.json({ success: true, my_spin_count: plays, my_play_count: plays, my_win_count: wins })
    })
    .get('/:id/claw/coins', loggedIn, (c) => {
      const { coins } = players.of(c.get('account'), books.find(c.req.param('id'), 'claw').id)
      return c.json({ success: true, coins })
    })
    .post('/:id/claw/coin', loggedIn, async (c) => {
      const { coins: bought } = await checkedBody(c, Coins)
      const account = c.get('account')
      const machine = openMachine(account, c.req.param('id'))
      const note = `${machine.title}：投币 ${bought} 枚`
      return pay.purchase(c, { price: machine.config.cost * bought, category: 'game', note }, () => {
        const player = players.of(account, machine.id)
        const coins = player.coins + bought
        checkLimit(machine, player.plays + coins) // No coins are sold that could never be played
        players.save(account, machine.id, { ...player, coins })
        return { success: true, coins }
      })
    })
    .post('/:id/claw/play', loggedIn, async (c) => {
      const { dry } = await checkedBody(c, Play)
      const account = c.get('account')
      const machine = openMachine(account, c.req.param('id'))
      return pay.once(c, () => (dry ? preview : play)(account, machine, players.of(account, machine.id)))
    })
    .post('/:id/claw/claim', loggedIn, async (c) => {
      const { toy_index } = await checkedBody(c, Claim)
      const account = c.get('account')
      // A play that was paid for may still be claimed after the activity's end
      const machine = books.find(c.req.param('id'), 'claw')
      return pay.once(c, (): ClawClaimResult => {
        const player = players.of(account, machine.id)
        if (player.outstanding === null) throw new Refusal(409, '没有待兑奖的抓取')
        const outcome =
          toy_index === player.outstanding ? settle(account, machine, player, toy_index) : { won: false }
        players.save(account, machine.id, { ...player, outstanding: null })
        return { success: true, ...outcome }
      })
    })
}
