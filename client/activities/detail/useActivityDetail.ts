import { onScopeDispose, reactive, type ShallowRef, shallowRef } from 'vue'
import { fieldsOf } from '../../../contract/fields.ts'
import { type ActivityItem, activityOf } from '../../../contract/play/activities.ts'
import { isLongText, useUnsaved } from '../../kit/unsaved.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { clawTierOf, clawTierOpen, lockedTierText } from '../clawTiers.ts'
import { activityPath, readSuccess } from '../requests.ts'
import { usePrizeRecords } from './usePrizeRecords.ts'

/**
 * One opening of an activity's dialog. Each gets a new panel, so that its state ends with it and late replies can't
 * reach the next activity.
 */
export interface Opening {
  number: number
  id: string
  /** The card's record, overlaid with the detail once that has come. */
  activity: ShallowRef<ActivityItem>
  /** False once the dialog was closed or shows another activity. */
  isCurrent(): boolean
  /** Runs the loads in order, after the detail request, while this opening is still the current one. */
  load(...steps: (() => Promise<unknown>)[]): Promise<void>
}

export function useActivityDetail() {
  const opening = shallowRef<Opening>()
  const records = usePrizeRecords()
  /** What the user has set in a panel, and finds again on the next opening. */
  const kept = reactive({ picture: '', text: '', isRulesOpen: false, isOddsOpen: false })
  useUnsaved(() => isLongText(kept.text))
  let openings = 0

  async function loadDetail(activity: ShallowRef<ActivityItem>) {
    const { id } = activity.value
    const item = fieldsOf((await readSuccess(activityPath(id), '获取活动详情失败:'))?.item)
    if (item) activity.value = activityOf({ ...activity.value, ...item, id }) ?? activity.value
  }

  function openActivity(card: ActivityItem) {
    const tier = clawTierOf(card)
    if (!clawTierOpen(tier)) return showToast(lockedTierText(tier), 'info')

    const number = ++openings
    const isCurrent = () => opening.value?.number === number
    const activity = shallowRef<ActivityItem>({ ...card, task_config: undefined })
    const detail = loadDetail(activity)
    async function load(...steps: (() => Promise<unknown>)[]) {
      await detail
      for (const step of steps) if (isCurrent()) await step()
    }
    opening.value = { number, id: card.id, activity, isCurrent, load }
  }

  function closeActivity() {
    opening.value = undefined
  }

  async function loadPrizeRecords() {
    if (opening.value) await records.open(opening.value.id)
  }

  onScopeDispose(closeActivity)
  return { opening, kept, records, openActivity, closeActivity, loadPrizeRecords }
}
