/**
 * Lists the centre's tabs; `CentreTab` follows from their values.
 */
export const centreTabs = [
  { value: 'activity', label: '活动' },
  { value: 'lottery', label: '抽奖' },
  { value: 'daily', label: '每日任务' },
  { value: 'mall', label: '积分商城' },
] as const

export type CentreTab = (typeof centreTabs)[number]['value']
