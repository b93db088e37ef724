// The requests of one opened claw machine, and how their replies reach the cabinet.
import { nextTick, type Ref, reactive, ref, shallowRef } from 'vue'
import { type Fields, numberOf, optionalText, recordOf } from '../../../contract/fields.ts'
import { useLatest } from '../../kit/useLatest.ts'
import { useReturn } from '../../kit/useReturn.ts'
import { isPetUnlocked } from '../../life/pet/petUnlocks.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { buys, openRequests } from '../../shell/requests/openRequests.ts'
import { ask, send } from '../../shell/requests/send.ts'
import { CLAW_TIER_PETS, clawTierOf } from '../clawTiers.ts'
import type { Opening } from '../detail/useActivityDetail.ts'
import { type ActivityPrize, prizesOf } from '../draws/prizes.ts'
import { accepted, activityPath, post, read, readSuccess, toastFailure, toastRefusal } from '../requests.ts'
import { useActivityCentre } from '../useActivityCentre.ts'
import { CHUTE_EMPTIED, clawConfigOf, REWARD_TAKEN } from './cabinet.ts'
import type { Cabinet } from './useCabinet.ts'
import { useFragments } from './useFragments.ts'

/** Claims that are under way, by machine; true once won. They outlive the dialog: fragments exist only on the device. */
const sentClaims = new Map<string, Promise<unknown>>()

const NO_ROOM = '本机存储空间不足，碎片没有存下，腾出空间后再抓会补领'

/** `cabinet` is null once the dialog is gone, so late replies reach no machine. */
export function useClaw(opening: Opening, cabinet: Readonly<Ref<Cabinet | null>>) {
  const { loadBalance, list, daily } = useActivityCentre()
  const fragments = useFragments(list.loadActivities)
  const config = shallowRef(clawConfigOf({}))
  const prizes = shallowRef<ActivityPrize[]>([])
  const counts = reactive({ spins: 0, plays: 0, wins: 0 })
  const guaranteeLeft = ref(0)
  const coinReads = useLatest()
  let coinCount = 0

  const path = (rest: string) => activityPath(opening.id, rest)
  const purposeOf = (step: string) => `claw-${step}_${opening.id}`
  const [inserting, playing, claiming] = [purposeOf('coin'), purposeOf('play'), purposeOf('claim')]

  function isTierPetUnlocked() {
    const tier = clawTierOf(opening.activity.value)
    return !!tier && isPetUnlocked(CLAW_TIER_PETS[tier])
  }

  function setCounts(spins: unknown, plays: unknown, wins: unknown) {
    Object.assign(counts, { spins: numberOf(spins), plays: numberOf(plays), wins: numberOf(wins) })
  }

  function showCoins(reply: Fields) {
    coinReads.cancel() // A read that is still out may be older than this reply
    coinCount = numberOf(reply.coins)
    cabinet.value?.setCoins(reply.coins)
  }

  async function loadClawConfig() {
    const reply = await read(
      path(`/claw-config${isTierPetUnlocked() ? '?unlocked=1' : ''}`),
      '获取娃娃机配置失败:',
    )
    if (!reply) prizes.value = []
    if (!reply?.success) return
    config.value = clawConfigOf(reply.config)
    guaranteeLeft.value = config.value.guarantee
    prizes.value = prizesOf(reply.prizes, 'claw')
    setCounts(reply.spin_count, reply.play_count, reply.win_count)
  }

  async function loadClawCounts() {
    const reply = await readSuccess(path('/claw/my-count'), '获取抓娃娃次数失败:')
    if (reply) setCounts(reply.my_spin_count, reply.my_play_count, reply.my_win_count)
  }

  async function loadClawCoins() {
    if (!opening.isCurrent()) return
    const isLatest = coinReads.begin()
    const reply = await readSuccess(path('/claw/coins'), '获取币数失败:')
    if (!reply || !isLatest()) return
    showCoins(reply)
    openRequests.close(inserting) // Who sees the coins and inserts more wants more
  }

  async function previewClawTarget() {
    await claimAgain() // The service picks the next target only after the claim
    if (!opening.isCurrent()) return
    try {
      const dryRun = { mode: 'target', dry: true }
      const reply = recordOf(await ask(['sets', 'POST', path('/claw/play'), dryRun], { retries: 0 }))
      cabinet.value?.setPreviewTarget(reply)
    } catch (failure) {
      console.warn('娃娃机预览目标获取失败:', failure)
    }
    await loadClawCoins()
  }

  async function insertClawCoins(coins: number) {
    const before = coinCount
    const sent = post(buys(inserting), path('/claw/coin'), { coins }).catch(async (failure) => {
      await loadClawCoins() // A time-out can follow a charge
      if (coinCount <= before) throw failure
      return { success: true, coins: coinCount }
    })
    const reply = await accepted(sent, '投币失败')
    if (reply) {
      showCoins(reply)
      showToast(`🪙 已投入 ${coins} 枚币`, 'success')
    }
    await loadBalance()
  }

  async function countDailyPlay() {
    // Only the daily task's progress depends on it
    await send(['sets', 'POST', '/api/afdian/record-daily-claw'], { retries: 0 }).catch(() => {})
    await daily.loadDailyTasks()
  }

  async function startGrab(reply: Fields) {
    if (typeof reply.guarantee_count === 'number') guaranteeLeft.value = reply.guarantee_count
    await nextTick()
    cabinet.value?.setGrabResult(reply)
    showCoins(reply)
    counts.spins++
    void countDailyPlay()
  }

  async function playClaw(mode: string) {
    const isWon = await sentClaims.get(opening.id) // A claim that is refused during the next dive would end it
    if (!opening.isCurrent()) return
    if (isWon || openRequests.find(claiming)) {
      // The play would take the place of an open claim, and aim at a target that the player hasn't seen
      cabinet.value?.cancelSpin()
      return previewClawTarget()
    }
    try {
      const body = { mode: mode || config.value.mode, unlocked: isTierPetUnlocked() }
      const reply = await post(buys(playing), path('/claw/play'), body)
      if (reply.success) await startGrab(reply)
      else {
        cabinet.value?.cancelSpin()
        if (reply.need_coins) showToast('没有币啦，请先投币', 'info')
        else toastRefusal(reply, '抓取失败')
      }
    } catch (failure) {
      cabinet.value?.cancelSpin()
      toastFailure(failure, '抓取失败')
    }
    await Promise.all([loadClawCoins(), loadBalance()])
  }

  function wonText(prize: Fields, gain: number) {
    const name = optionalText(prize.name) ?? '奖励'
    if (prize.type === 'fragment' && gain > 0) return `🧩 碎片 +${gain}！`
    if (prize.type === 'chatcard_h' && numberOf(prize.hours) > 0) return `🎟️ 获得 ${name}（已入背包）`
    if (prize.type === 'credit' && numberOf(prize.amount) > 0)
      return `💰 获得 ${numberOf(prize.amount)} 积分！`
    return `🍀 ${name}`
  }

  /** Also after the dialog has closed: fragments exist only on the device, and the service pays them once. */
  async function sendClaim(toy_index: number) {
    try {
      const claim = buys(claiming, { isKept: true })
      const reply = recordOf(await ask([claim, 'POST', path('/claw/claim'), { toy_index }], { retries: 0 }))
      const prize = reply.success && reply.won ? recordOf(reply.prize) : {}
      const gain = prize.type === 'fragment' ? numberOf(reply.fragment_gain) : 0
      if (gain > 0 && !fragments.add(gain)) return showToast(NO_ROOM, 'error')
      openRequests.close(claiming)
      if (reply.success && reply.won && reply.prize) {
        showToast(wonText(prize, gain), 'success')
        return true
      }
      if (reply.error) toastRefusal(reply, '兑奖失败')
    } catch {
      cabinet.value?.cancelSpin()
      return showToast('奖品还没领到：没有收到回应，下次抓取前会再领一次', 'error')
    }
    cabinet.value?.resolveClaim()
  }

  function claimToy(toy: number) {
    const sent = sendClaim(toy).finally(() => sentClaims.delete(opening.id))
    sentClaims.set(opening.id, sent)
    return sent
  }

  /** One at a time, since each answer adds its fragments, and only by the open dialog, which shows them. */
  async function claimAgain() {
    await sentClaims.get(opening.id)
    const lost = openRequests.find(claiming)
    if (!lost || !opening.isCurrent()) return
    const toy = numberOf(recordOf(JSON.parse(lost.about)).toy_index)
    await (sentClaims.get(opening.id) ?? claimToy(toy))
  }

  async function claimClawPrize(code: number, prize?: ActivityPrize) {
    if (code === CHUTE_EMPTIED) showToast(`🧸 取出 ${prize?.name || '奖品'}！`, 'success')
    else if (code !== REWARD_TAKEN) await claimToy(code)
    await loadBalance()
  }

  void opening.load(loadClawConfig, loadClawCounts, loadBalance)
  useReturn(previewClawTarget) // Another device may have caught the target at which this one aims

  return {
    config,
    prizes,
    counts,
    guaranteeLeft,
    fragments,
    previewClawTarget,
    insertClawCoins,
    playClaw,
    claimClawPrize,
  }
}
