/*
 * Reads the user's wins in an activity and holds the list together with its open and loading
 * flags. Opening the list does more than show it: each read also tells openRequests which draw has
 * been seen, by the time of the first record.
 */
import { ref } from 'vue'
import { listOf, numberOf, recordOf, textOf } from '../../../contract/fields.ts'
import type { WinRecord } from '../../../contract/play/activities.ts'
import { useLoad } from '../../kit/useLoad.ts'
import { openRequests } from '../../shell/requests/openRequests.ts'
import { activityPath, readSuccess } from '../requests.ts'

/**
 * Brings each record to the four fields the list uses, whatever else the server sends.
 */
function winRecordOf(value: unknown): WinRecord {
  const { prize_name, prize_type, amount, created_at } = recordOf(value)
  return {
    prize_name: textOf(prize_name),
    prize_type: textOf(prize_type),
    amount: numberOf(amount),
    created_at: textOf(created_at),
  }
}

async function readRecords(id: string) {
  const reply = await readSuccess(activityPath(id, '/my-records'), '获取中奖纪录失败:')
  const records = listOf(reply?.records, winRecordOf)
  openRequests.closeSeen(`draw_${id}`, records[0]?.created_at ?? '') // Who sees the prize and draws again wants another
  return records
}

/** What the user has won in an activity; read anew each time the list opens. */
export function usePrizeRecords() {
  const isOpen = ref(false)
  const { data: list, isLoading, load } = useLoad(readRecords, [])

  async function open(activityId: string) {
    // Set before the wait, so the list can show that it is loading.
    isOpen.value = true
    await load(activityId)
  }

  return { isOpen, isLoading, list, open }
}

/**
 * Derived from the function, so the type follows whatever it returns.
 */
export type PrizeRecords = ReturnType<typeof usePrizeRecords>
