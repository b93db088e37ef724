import { listOf, recordOf, textOf } from '../../../contract/fields.ts'
import { callNative } from '../../shell/native/nativeBridge.ts'

declare global {
  interface Window {
    /** The phone application calls it when the user comes back from the system's settings. */
    reloadPermissions?: () => void
  }
}

export interface PermissionEntry {
  type: string
  label: string
  desc: string
}

/** The background permissions that the phone hasn't granted; none in a browser. */
export function readPermissionStatus(): PermissionEntry[] {
  try {
    return listOf(JSON.parse(callNative('getPermissionStatus') ?? '[]'), (entry) => {
      const { type, label, desc, enabled } = recordOf(entry)
      return enabled === false ? { type: textOf(type), label: textOf(label), desc: textOf(desc) } : undefined
    })
  } catch (failure) {
    console.warn('The permissions could not be read', failure)
    return []
  }
}

/** Where each phone's settings allow work in the background. */
export const batteryGuides = [
  {
    value: 'mi',
    label: '小米 / 红米',
    steps: [
      '打开手机「设置」',
      '搜索「应用管理」→ 找到本 App（vu）',
      '点「省电策略」→ 选择「无限制」',
      '再点「自启动」→ 允许自启动',
    ],
  },
  {
    value: 'oppo',
    label: 'OPPO / realme / 一加',
    steps: [
      '打开手机「设置」',
      '「应用」→「应用管理」→ 找到本 App（vu）',
      '点「省电策略」→ 选「允许后台运行」',
      '点「电池」→ 允许后台耗电',
    ],
  },
  {
    value: 'huawei',
    label: '华为 / 荣耀',
    steps: [
      '打开手机「设置」',
      '「应用」→「应用启动管理」→ 找到本 App（vu）',
      '关闭「自动管理」，手动打开「允许自启动 / 允许关联启动 / 允许后台活动」',
    ],
  },
  {
    value: 'vivo',
    label: 'vivo / iQOO',
    steps: [
      '打开手机「设置」',
      '「应用与权限」→「应用管理」→ 找到本 App（vu）',
      '点「耗电管理」→ 选「允许后台高耗电」',
      '「后台耗电」→ 允许',
    ],
  },
  {
    value: 'general',
    label: '通用 / 其他',
    steps: [
      '打开手机「设置」→「应用管理」→ 找到本 App（vu）',
      '找「电池 / 耗电 / 省电策略 / 后台运行」相关选项',
      '选择「不限制 / 允许后台运行 / 允许后台耗电」',
      '有「自启动」选项的话也允许',
    ],
  },
]
