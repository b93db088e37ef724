/** A row of a phone's settings screen: with a switch, with a value, or bare. */
interface MockRow {
  /**
   * An emoji or symbol typed as text, not the name of an image.
   */
  icon: string
  /**
   * Names a setting as the phone shows it, or an app in a list of apps, such as 微信. Nothing ties
   * it to the step's text, so the two have to be changed together.
   */
  label: string
  /**
   * Left out means a row without a switch, while false means a switch that is off, as for 省电模式 on
   * HarmonyOS 5. A plain truth test would mix up the two.
   */
  isOn?: boolean
  /**
   * Text such as 无限制 or 已绕过. No row below sets it together with `isOn`, and a row with neither,
   * such as 性能模式, is just a label.
   */
  value?: string
  /**
   * Set on three rows, each of them the marked row of its step and one with a value: it stresses
   * the choice to end up with, such as 无限制 for the power policy.
   */
  isBold?: boolean
}

/**
 * Pairs instructions with a mock of the screen that they are about. That screen's title isn't held
 * here but in the brand's `screens`, at the same index as the step.
 */
export interface KeepAliveStep {
  /**
   * Says what to do, unlike the screen's title: 「省电策略」改成无限制 happens on a screen called 应用信息.
   */
  title: string
  /**
   * Carries the full instruction and, where systems differ, the exception, such as older ColorOS
   * versions that keep autostart in the phone manager. The name vu is written out here, in row
   * labels and in tips, so a change of it has to be made in each place.
   */
  text: string
  /**
   * The order counts, because `marked` points into this list by position. In the second step for
   * Xiaomi it is 1 and means 省电策略; a row added at the top would leave the mark on 自启动.
   */
  rows: MockRow[]
  /** The index of the row to tap. */
  marked: number
  /**
   * Usually the bare route through the settings, with arrows between the stops. A step without a
   * route says something else, as the first one for HarmonyOS 5 does.
   */
  tip: string
  /**
   * For a trap that the step itself doesn't cover. Only the third step for Xiaomi has one: HyperOS
   * can take the permissions back while its setting for unused apps is on.
   */
  warning?: string
}

/**
 * Stands for phones whose settings are alike, not for one maker: Xiaomi and Redmi share an entry,
 * while Huawei and Honor have two, because HarmonyOS 5 no longer offers a screen that the older
 * systems need.
 */
export interface KeepAliveBrand {
  /**
   * Has to differ between entries. Two of them serve Huawei, so the maker alone wouldn't do: hw4
   * and hw5 tell them apart.
   */
  key: string
  /**
   * Lists the makers that the entry serves. Where the same makers come twice, the generation of
   * the system is added.
   */
  name: string
  /**
   * A CSS hex colour; the entry for all other phones has a neutral grey.
   */
  colour: string
  /**
   * Free text for people that mixes names and version ranges, such as ColorOS 12+ / realme UI, so
   * it can't be compared with a version number.
   */
  system: string
  /** The title of each step's screen. */
  screens: [string, string, string]
  /**
   * Exactly as many as there are `screens` and `keepAliveTodos`. The compiler rejects a brand with
   * two or four steps, but `keepAliveTodos` is a plain list that it doesn't check, so a further
   * step needs a further entry there by hand.
   */
  steps: [KeepAliveStep, KeepAliveStep, KeepAliveStep]
}

/** One for each step, whatever the brand. */
export const keepAliveTodos = ['自启动', '省电不限制', '后台加锁']

/**
 * The type demands a first entry, so element 0 can be used without a check for undefined. The
 * entry `other` comes last and takes the phones that fit none before it. A mock screen is put
 * together by index: for `mi` and index 1, `screens[1]` gives the title 应用信息, `steps[1]` the text,
 * and its `marked` of 1 picks the row 省电策略. The first step for HarmonyOS 5 keeps the form of three
 * steps although there is nothing to switch: it tells the user to stop looking.
 */
export const keepAliveBrands: [KeepAliveBrand, ...KeepAliveBrand[]] = [
  {
    key: 'mi',
    name: '小米 / Redmi',
    colour: '#FF6900',
    system: 'MIUI 14 / HyperOS',
    screens: ['应用信息', '应用信息', '最近任务'],
    steps: [
      {
        title: '打开「自启动」',
        text: '设置 → 应用设置 → 应用管理 → vu → 应用信息页，找到「自启动」，开关点成蓝色。',
        rows: [
          { icon: '⏱', label: '自启动', isOn: true },
          { icon: '🔋', label: '省电策略', value: '智能限制' },
          { icon: '🔔', label: '通知管理', value: '允许' },
        ],
        marked: 0,
        tip: '设置 → 应用设置 → 应用管理 → vu',
      },
      {
        title: '「省电策略」改成无限制',
        text: '还是这一页，往下找到「省电策略」，选最宽松那一档（无限制 / 不限制）。',
        rows: [
          { icon: '⏱', label: '自启动', isOn: true },
          { icon: '🔋', label: '省电策略', value: '无限制', isBold: true },
          { icon: '🔔', label: '通知管理', value: '允许' },
        ],
        marked: 1,
        tip: '设置 → 应用设置 → 应用管理 → vu → 省电策略',
      },
      {
        title: '多任务里把卡片加锁',
        text: '上滑打开最近任务，长按（或下拉）vu的卡片，点右上角的锁。锁住后一键清理也清不掉。',
        rows: [
          { icon: '🃏', label: 'vu · 卡片', value: '锁 🔒' },
          { icon: '🧹', label: '一键清理', value: '已绕过' },
        ],
        marked: 0,
        tip: '最近任务界面 → 长按卡片 → 加锁',
        warning: 'HyperOS 上如果还有「暂停不使用应用的活动」，也一并关掉，否则系统会收走权限。',
      },
    ],
  },
  {
    key: 'hw4',
    name: '华为 / 荣耀 · 旧版',
    colour: '#CF0A2C',
    system: 'EMUI / MagicOS / HarmonyOS 4',
    screens: ['应用启动管理', '手动管理', '电池优化'],
    steps: [
      {
        title: '关掉「自动管理」',
        text: '打开手机管家 → 应用启动管理 → 找到「vu」，把右侧的自动管理开关关掉。',
        rows: [
          { icon: '🚀', label: 'vu', isOn: true },
          { icon: '🛡', label: '微信', isOn: true },
          { icon: '🎵', label: '音乐', isOn: true },
        ],
        marked: 0,
        tip: '手机管家 → 应用启动管理',
      },
      {
        title: '三个开关全部打开',
        text: '关掉自动管理后会弹「手动管理」，把允许自启动、允许关联启动、允许后台活动全打开。',
        rows: [
          { icon: '🚀', label: '允许自启动', isOn: true },
          { icon: '🔗', label: '允许关联启动', isOn: true },
          { icon: '📶', label: '允许后台活动', isOn: true },
        ],
        marked: 2,
        tip: '弹窗：手动管理',
      },
      {
        title: '再关掉电池优化',
        text: '设置里搜「电池优化」→ 左上角下拉选「所有应用」→ 找到vu → 设为「不允许」。',
        rows: [
          { icon: '🔋', label: 'vu', value: '不允许', isBold: true },
          { icon: '📱', label: '其他应用', value: '允许' },
        ],
        marked: 0,
        tip: '设置 → 搜索「电池优化」→ 所有应用',
      },
    ],
  },
  {
    key: 'hw5',
    name: '华为 / 荣耀 · 鸿蒙5+',
    colour: '#E23A57',
    system: 'HarmonyOS 5 及以上',
    screens: ['应用管理', '电池', '最近任务'],
    steps: [
      {
        title: '这一代不用找「应用启动管理」',
        text: '鸿蒙 5 起华为不再单独装手机管家，应用启动管理已交给系统自动管控。翻不到是正常的，别浪费时间找。',
        rows: [
          { icon: 'ℹ', label: '应用启动管理', value: '系统自动' },
          { icon: '📦', label: '手机管家', value: '已并入系统' },
        ],
        marked: 0,
        tip: '华为官方：HarmonyOS 5 起该功能由系统自动管控',
      },
      {
        title: '关掉省电模式',
        text: '设置 → 电池，把「省电模式」关掉。开着省电模式时，后台活动会被限制。',
        rows: [
          { icon: '🔋', label: '省电模式', isOn: false },
          { icon: '⚡', label: '性能模式' },
        ],
        marked: 0,
        tip: '设置 → 电池 → 省电模式',
      },
      {
        title: '多任务卡片加锁',
        text: '从屏幕底部上滑进多任务，下拉vu的卡片加锁，锁住后不会被「垃圾桶」一键清掉。',
        rows: [
          { icon: '🃏', label: 'vu · 卡片', value: '锁 🔒' },
          { icon: '🗑', label: '垃圾桶', value: '已绕过' },
        ],
        marked: 0,
        tip: '多任务界面 → 下拉卡片加锁',
      },
    ],
  },
  {
    key: 'oppo',
    name: 'OPPO / realme / 一加',
    colour: '#1A9C4B',
    system: 'ColorOS 12+ / realme UI',
    screens: ['自启动', '应用耗电管理', '应用耗电管理'],
    steps: [
      {
        title: '打开「自启动」',
        text: 'ColorOS 12 以上：设置 → 应用 → 自启动，找到vu打开。更老的版本在手机管家的启动管理里。',
        rows: [
          { icon: '🚀', label: 'vu', isOn: true },
          { icon: '💬', label: '微信', isOn: true },
        ],
        marked: 0,
        tip: '设置 → 应用 → 自启动',
      },
      {
        title: '耗电管理放行',
        text: '设置 → 电池 → 省电设置 → 应用耗电管理 → vu → 选「完全允许后台行为」。',
        rows: [
          { icon: '✅', label: '完全允许后台行为', value: '选中' },
          { icon: '🤖', label: '智能优化后台运行' },
          { icon: '🚫', label: '限制后台运行' },
        ],
        marked: 0,
        tip: '设置 → 电池 → 省电设置 → 应用耗电管理',
      },
      {
        title: '关掉应用速冻，再加锁',
        text: '同一页把「应用速冻」关掉；再去最近任务下拉卡片加锁。',
        rows: [
          { icon: '❄', label: '应用速冻', isOn: false },
          { icon: '🃏', label: 'vu · 卡片', value: '锁 🔒' },
        ],
        marked: 0,
        tip: '设置 → 电池 → 应用速冻；最近任务加锁',
      },
    ],
  },
  {
    key: 'vivo',
    name: 'vivo / iQOO',
    colour: '#415FFF',
    system: 'OriginOS / Funtouch',
    screens: ['自启动', '后台高耗电', '最近任务'],
    steps: [
      {
        title: '打开「自启动」',
        text: '设置 → 更多设置 → 权限管理 → 权限 → 自启动，把vu勾上；也能在 i管家 的应用管理里改。',
        rows: [
          { icon: '🚀', label: 'vu', isOn: true },
          { icon: '💬', label: '微信', isOn: true },
        ],
        marked: 0,
        tip: '设置 → 更多设置 → 权限管理 → 权限 → 自启动',
      },
      {
        title: '允许「后台高耗电」',
        text: '设置 → 电池 → 后台高耗电，找到vu并允许。OriginOS 6 起改到「后台电量管控」里面。',
        rows: [
          { icon: '🔋', label: '允许后台高耗电', isOn: true },
          { icon: '⚡', label: '限制后台高耗电', isOn: false },
        ],
        marked: 0,
        tip: '设置 → 电池 → 后台高耗电（OriginOS 6：后台电量管控）',
      },
      {
        title: '多任务卡片加锁',
        text: '上滑进多任务，下拉vu的卡片加锁，避免被一键加速清掉。',
        rows: [
          { icon: '🃏', label: 'vu · 卡片', value: '锁 🔒' },
          { icon: '⚡', label: '一键加速', value: '已绕过' },
        ],
        marked: 0,
        tip: '多任务界面 → 下拉卡片加锁',
      },
    ],
  },
  {
    key: 'other',
    name: '其他安卓 / 三星',
    colour: '#6B7280',
    system: '原生 Android / One UI',
    screens: ['应用信息 · 电池', '电池优化', '最近任务'],
    steps: [
      {
        title: '电池改成「无限制」',
        text: '设置 → 应用 → vu → 电池 → 选「无限制（Unrestricted）」。',
        rows: [
          { icon: '🔋', label: '无限制', value: '选中' },
          { icon: '🤖', label: '优化（默认）' },
          { icon: '🚫', label: '受限' },
        ],
        marked: 0,
        tip: '设置 → 应用 → vu → 电池',
      },
      {
        title: '关掉电池优化',
        text: '设置 → 应用 → 特殊应用权限 → 电池优化，切到「所有应用」，把vu设为「不允许优化」。',
        rows: [
          { icon: '🔋', label: 'vu', value: '不允许', isBold: true },
          { icon: '📱', label: '其他应用', value: '已优化' },
        ],
        marked: 0,
        tip: '设置 → 应用 → 特殊应用权限 → 电池优化',
      },
      {
        title: '最近任务加锁',
        text: '三星：最近任务里点应用图标 → 锁定；其他机型下拉卡片加锁。',
        rows: [
          { icon: '🃏', label: 'vu · 卡片', value: '锁 🔒' },
          { icon: '🧹', label: '全部关闭', value: '已绕过' },
        ],
        marked: 0,
        tip: '最近任务 → 应用图标 → 锁定',
      },
    ],
  },
]
