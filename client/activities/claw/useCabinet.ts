// The cabinet's side of a game: it holds the widget's dive back until the host has bought a play, and shows the outcome.
import { onMounted, onScopeDispose, type Ref, ref, shallowRef, watch } from 'vue'
import { type Fields, optionalText, recordOf } from '../../../contract/fields.ts'
import { useTimeout } from '../../kit/useTimeout.ts'
import { celebrate, clearCelebration } from '../draws/effects/celebration.ts'
import { playWinCommon, winSounds } from '../draws/effects/sounds.ts'
import { type ActivityPrize, normalizePrize } from '../draws/prizes.ts'
import { type CabinetEvents, type CabinetProps, CHUTE_EMPTIED, REWARD_TAKEN } from './cabinet.ts'
import { playLatchClick, playMotorWhirr, playThud } from './cabinetSounds.ts'
import { BLANK_TOY, blankPrizeIndex, prizeOfToy, toyOfPrize, toysOf } from './cabinetToys.ts'
import { useCoinSlot } from './useCoinSlot.ts'
import { ClawCaptcha } from './widget/ClawCaptcha.ts'

const GLOW_MS = 3200

/**
 * Sends no requests itself: it emits events, and the host answers through forHost. A paid play
 * runs from press to the "spin" event, then setGrabResult, the dive and the delivery, which in
 * "target" mode emits "claim".
 */
export function useCabinet(
  props: CabinetProps,
  emit: CabinetEvents,
  pane: Readonly<Ref<HTMLElement | null>>,
) {
  const slot = useCoinSlot(props, emit)
  /** A play request is out. */
  const isPending = ref(false)
  // The prize lying in the chute. It outlasts the reveal, so a player who closes that can still
  // take the prize out later.
  const chutePrize = shallowRef<ActivityPrize>()
  const revealed = shallowRef<ActivityPrize>()
  const exitStyle = ref<'claim' | 'close'>('close')
  const glow = ref('')
  const isMissShown = ref(false)
  const [glowing, latch, fanfare] = [useTimeout(), useTimeout(), useTimeout()]
  const mode = () => props.config.mode ?? 'target'
  let widget: ClawCaptcha | undefined
  let ownPress: (() => void) | undefined

  function press() {
    if (isPending.value) return
    // Only an idle machine sells a play. In any other phase the press belongs to the game under
    // way and goes to the widget's own action.
    if (widget?.phase !== 'idle' || widget.verified) {
      refuseWrongToy()
      return ownPress?.()
    }
    if (slot.coins.value < 1) {
      slot.isPanelOpen.value = true
      return
    }
    // Set before the event, so a second press cannot buy another play while the first is being
    // answered.
    isPending.value = true
    emit('spin', mode())
  }

  function cancelSpin() {
    isPending.value = false
  }

  function resetMachine() {
    widget?.destroy()
    widget = undefined
    ownPress = undefined
    cancelSpin()
  }

  // The old widget goes first, even when no toys follow: an empty prize list leaves no machine
  // standing.
  function build() {
    resetMachine()
    const toys = toysOf(props.prizes, mode())
    if (!pane.value || !toys[0]) return
    widget = new ClawCaptcha(pane.value, {
      target: toys[0].toy,
      locale: 'zh',
      assetBase: '',
      toyImages: Object.fromEntries(toys.map(({ toy, image }) => [toy, image])),
      toys,
      title: '找到它，抓上来！',
      onVerify: cancelSpin,
    })
    // The widget's action has to be saved before it is replaced; in the other order press would
    // call itself and the claw would never move.
    ownPress = widget.action
    widget.action = press
  }

  function restartEngine() {
    widget?.restart()
    // The dive starts with the press, so the player has to see the next target before it
    if (mode() === 'target') emit('preview')
  }

  function setPreviewTarget(reply?: Fields) {
    // A late preview must not end a game that has begun
    if (!reply?.success || widget?.phase !== 'idle' || isPending.value) return
    // An "auto" preview names no toy, so the first one serves as the target.
    if (reply.mode === 'auto') widget.setTarget(toyOfPrize(0))
    if (reply.mode === 'target' && typeof reply.target_index === 'number')
      widget.setTarget(toyOfPrize(reply.target_index))
  }

  // A prize without a rarity counts as "common", which gets a short delayed jingle and no
  // celebration.
  function reveal(prize: ActivityPrize) {
    const rarity = prize.rarity ?? 'common'
    chutePrize.value = { ...prize, rarity }
    revealed.value = { ...prize, rarity }
    isMissShown.value = false
    glow.value = rarity
    glowing.start(GLOW_MS, () => (glow.value = ''))
    playThud()
    if (rarity === 'common') return fanfare.start(200, playWinCommon)
    winSounds[rarity]()
    celebrate(rarity)
  }

  function miss() {
    isMissShown.value = true
    playWinCommon()
  }

  const indexByName = (sent: unknown) => props.prizes.findIndex(({ name }) => name === recordOf(sent).name)
  const revealNamed = (sent: unknown) =>
    reveal(props.prizes[indexByName(sent)] ?? normalizePrize(sent, 'claw'))

  // Shows the prize before the service has confirmed it; resolveClaim takes it back if need be. A
  // delivered toy "p3" is claimed as index 3.
  function deliverTarget(pileIndex: number) {
    const index = prizeOfToy(widget?.pile[pileIndex]?.toy)
    const prize = props.prizes[index] ?? props.prizes[0]
    if (prize) reveal(prize)
    emit('claim', index)
  }

  /** Where only the target wins, the tray gives any other toy back. The service still hears what was delivered. */
  function refuseWrongToy() {
    // Comparing the hook with deliverTarget tells a "target" game from an "auto" one, where any
    // toy may be delivered.
    const caught = widget?.carriedToy?.toy
    if (!caught || caught === widget?.target || widget?.verifyHook !== deliverTarget) return
    widget.setForceDeny(true)
    widget.setDenyHandler(() => emit('claim', prizeOfToy(caught)))
  }

  /** The toy to ask for and what its delivery leads to; undefined for a reply that can't be played. */
  function planOf({ mode, target_index, won, prize }: Fields) {
    if (mode === 'target' && typeof target_index === 'number')
      return { toy: toyOfPrize(target_index), onDelivery: deliverTarget }
    if (mode !== 'auto') return
    if (won && prize) {
      // The index sent by the service goes before a match by name. If neither fits, the claw goes
      // for toy 0, but the reveal still shows the prize that was sent.
      const index = target_index ?? indexByName(prize)
      return {
        toy: toyOfPrize(typeof index === 'number' && index >= 0 ? index : 0),
        onDelivery: () => revealNamed(prize),
      }
    }
    // A lost game lifts the machine's own blank prize if it has one, and otherwise the extra toy
    // that toysOf adds.
    const blank = blankPrizeIndex(props.prizes)
    return { toy: blank < 0 ? BLANK_TOY : toyOfPrize(blank), onDelivery: miss }
  }

  function setGrabResult(reply?: Fields) {
    cancelSpin()
    if (!widget) return
    if (!reply?.success) return widget.setMessage(optionalText(reply?.error) ?? '抓取失败')
    // Clears the denial that refuseWrongToy may have set in the last game, which would otherwise
    // also turn away the right toy.
    widget.setForceDeny(false)
    widget.setDenyHandler(null)
    const plan = planOf(reply)
    if (!plan) return widget.setMessage('抓取失败')
    widget.setTarget(plan.toy)
    widget.setVerifyHandler(plan.onDelivery)
    isMissShown.value = false
    playMotorWhirr()
    latch.start(450, playLatchClick)
    // Starts the dive, and so comes after the target and the delivery handler are in place.
    ownPress?.()
  }

  // Leaves chutePrize alone; callers that also want the chute empty clear it themselves.
  function closeReveal(style: 'claim' | 'close' = 'close') {
    exitStyle.value = style
    revealed.value = undefined
    clearCelebration()
  }

  /** Any result but a won prize undoes the reveal shown on delivery. */
  function resolveClaim(reply?: Fields) {
    if (reply?.prize && (reply.won || reply.success || reply.ok)) return revealNamed(reply.prize)
    closeReveal()
    chutePrize.value = undefined
    glow.value = ''
    fanfare.stop()
    miss()
    restartEngine()
  }

  // The prize itself was claimed on delivery. This code only tells the host that the player has
  // accepted it.
  function takeReward() {
    closeReveal('claim')
    emit('claim', REWARD_TAKEN)
    chutePrize.value = undefined
    restartEngine()
  }

  function playAgain() {
    closeReveal()
    isMissShown.value = false
    restartEngine()
    // A coin that is left pays for the next game; only an empty slot asks for one more.
    if (slot.coins.value < 1) slot.insertOneMore()
  }

  function emptyChute() {
    const prize = chutePrize.value
    if (!prize) return
    chutePrize.value = undefined
    revealed.value = undefined
    emit('claim', CHUTE_EMPTIED, prize)
    // A prize may have waited there since an earlier game, and the one under way is paid for
    if (widget?.verified) restartEngine()
  }

  // The pane has an element only once mounted, so the widget cannot be built earlier.
  onMounted(() => {
    build()
    emit('preview')
  })
  // New prizes replace the whole widget. The "post" flush waits until the page has been updated,
  // so build finds the current pane.
  watch(
    () => props.prizes,
    () => {
      build()
      if (widget) emit('preview')
    },
    { flush: 'post' },
  )
  // Also drops a widget that is still in mid-dive and ends a celebration that would outlast the
  // dialog.
  onScopeDispose(() => {
    resetMachine()
    clearCelebration()
  })

  return {
    slot,
    isPending,
    chutePrize,
    revealed,
    exitStyle,
    glow,
    isMissShown,
    closeReveal,
    takeReward,
    playAgain,
    emptyChute,
    forHost: {
      setPreviewTarget,
      setGrabResult,
      resolveClaim,
      cancelSpin,
      resetMachine,
      setCoins: slot.setCoins,
      restartEngine,
    },
  }
}

/** What a host can ask of the cabinet. */
export type Cabinet = ReturnType<typeof useCabinet>['forHost']
