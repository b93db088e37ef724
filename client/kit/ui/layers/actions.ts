import type { Component } from 'vue'

/** One entry of a menu, an action sheet or the buttons behind a swipe row. */
export interface Action {
  label: string
  /** An icon component or an emoji. */
  icon?: Component | string
  note?: string
  /** A line above it sets it and the following actions apart. */
  divided?: boolean
  danger?: boolean
  disabled?: boolean
  /** Marks the current choice, where the entries are alternatives. */
  checked?: boolean
  run: () => unknown
}
