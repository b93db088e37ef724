// The player's tools outside the story: narration length, the object from a chapter's end, props and their shop.
import { shallowReactive } from 'vue'
import {
  narrationLengths,
  type StoryProp,
  type StoryRecord,
  type StoryShopItem,
  type StoryState,
  storyProps,
} from '../../../contract/play/story.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { Refusal, refusalText } from '../../shell/requests/replies.ts'
import type { StoryCore } from '../page/pageState.ts'
import { forgetLost, storyAfterLoss, storyClient } from '../storyClient.ts'

/**
 * Story id and state are taken before the first await and handed to patchStory along with the
 * result, so a late answer is still tied to the story it was asked for. For picks, switches and
 * purchases, a failed call goes to storyAfterLoss with a test that recognises the wanted change in
 * a story record.
 */
export function useStoryTools({ state, panels, patchStory, closeSheets }: StoryCore) {
  const shop = shallowReactive({
    items: [] as StoryShopItem[],
    credits: undefined as number | undefined,
    isBuying: false,
  })

  const takeState = (id: string, after?: StoryState) => after && patchStory({ state: after }, id)
  // A failed reading gives undefined, so after a purchase the number already shown stays in place.
  const readCredits = () => storyClient.credits().catch(() => undefined)

  async function cycleNarrationLength() {
    if (!state.story) return
    const { id, narration_len } = state.story
    const order: readonly string[] = narrationLengths
    // A length that isn't in the list has index -1 and so leads to the first entry. Past the last
    // entry the choice starts over at 'short'.
    const next = narrationLengths[order.indexOf(narration_len) + 1] ?? 'short'
    try {
      await storyClient.narration(id, next)
      patchStory({ narration_len: next }, id)
    } catch (failure) {
      // The player sees a refusal by the service. Other failures are only logged, and the shown
      // length stays as it was, since the patch comes after the call.
      if (failure instanceof Refusal) showToast(failure.message || '出错了', 'error')
      else console.warn('[story] narration length not saved', failure)
    }
  }

  async function pickBillObject(name: string) {
    const { chapterEnd: card, story } = state
    // One object per bill: a pick that is under way or done blocks the next.
    if (!card?.bill || card.bill.picking || card.bill.picked || !story) return
    const whilePicking = { ...card, bill: { ...card.bill, picking: true } }
    let picked = ''
    state.chapterEnd = whilePicking
    try {
      const isPicked = ({ state: after }: StoryRecord) => after?.items.includes(name) === true
      const after = await storyClient
        .billPick(story.id, name)
        .catch(async (failure: unknown) => (await storyAfterLoss(failure, story.id, isPicked)).state)
      takeState(story.id, after ?? undefined)
      picked = name
      showToast(`带上了「${name}」`, 'success')
    } catch (failure) {
      showToast(refusalText(failure, '这件东西没装上，等会儿再试'), 'error')
    }
    // Another card may have taken this one's place during the call, and it must not be
    // overwritten. After a failure picked is still '', which opens the choice again.
    if (state.chapterEnd === whilePicking) state.chapterEnd = { ...card, bill: { ...card.bill, picked } }
  }

  async function toggleProp(key: StoryProp) {
    const { story } = state
    if (!story || state.isBusy) return
    const { armedBy } = storyProps[key]
    if (!armedBy) return showToast('这个到用的时候会自动生效，不用手动开')
    // The wanted position is fixed before the call, so that isSwitched compares a later record
    // with the wish and not with the changed state.
    const isOn = !story.state?.[armedBy]
    try {
      const isSwitched = ({ state: after }: StoryRecord) => Boolean(after?.[armedBy]) === isOn
      const after = await storyClient
        .arm(story.id, key, isOn)
        .catch(async (failure: unknown) => (await storyAfterLoss(failure, story.id, isSwitched)).state)
      takeState(story.id, after ?? undefined)
      showToast(isOn ? '已开启，下一轮生效' : '已关闭', 'success')
    } catch (failure) {
      showToast(refusalText(failure, '开关失败'), 'error')
    }
  }

  async function openShop() {
    if (!state.story) return
    closeSheets()
    panels.shop = true
    // The panel is already open while the goods load. A failure leaves it with an empty list.
    shop.items = await storyClient.shop(state.story.id).catch(() => [])
    shop.credits = await readCredits()
  }

  async function buyProp({ key, name }: StoryShopItem) {
    if (!state.story || shop.isBuying) return
    const { id, state: before } = state.story
    // Both tests measure against the state from before the purchase. With one piece before, two
    // afterwards prove the purchase; a missing count is 0.
    const isRevived = (after: StoryState | null) => before?.dead === true && after?.dead === false
    const hasMore = (after: StoryState | null) => (after?.props[key] ?? 0) > (before?.props[key] ?? 0)
    const isBought = ({ state: after }: StoryRecord) => isRevived(after) || hasMore(after)
    shop.isBuying = true
    try {
      // An earlier purchase may have lost its answer, and would be paid again
      const now = await storyClient.readOnce(id)
      // The service already has more than the screen knew of, say one piece against none, so this
      // is shown and nothing is bought.
      if (now && !state.isBusy && isBought(now)) {
        forgetLost(id)
        takeState(id, now.state ?? undefined)
        shop.credits = (await readCredits()) ?? shop.credits
        return showToast(
          isRevived(now.state) ? '你已经重新睁开眼了' : `「${name}」已经买到了，还要就再点一次`,
        )
      }
      // It would be burnt at once, and the player means to keep it
      if (now && key === 'candle' && now.state?.dead && !before?.dead && !state.isBusy) {
        patchStory(now, id)
        return showToast('你在别处倒下了，看过再决定要不要买')
      }
      const bought = await storyClient.buy(id, key).catch(async (failure: unknown) => {
        const { state: after } = await storyAfterLoss(failure, id, isBought)
        return { state: after ?? undefined, revived: isRevived(after) }
      })
      takeState(id, bought.state)
      shop.credits = (await readCredits()) ?? shop.credits
      showToast(bought.revived ? '续命烛点上了，你重新睁开眼' : `买到「${name}」`, 'success')
    } catch (failure) {
      showToast(refusalText(failure, '没买成，等会儿再试'), 'error')
    } finally {
      // Also reached by the early returns above, which would otherwise leave the shop locked.
      shop.isBuying = false
    }
  }

  return { shop, cycleNarrationLength, pickBillObject, toggleProp, openShop, buyProp }
}
