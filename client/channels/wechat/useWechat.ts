/*
 * Builds the WeChat page's state and actions from three parts, loads the state once and hands the
 * same object to the components below.
 */
import { type InjectionKey, inject, provide } from 'vue'
import { useWechatBinding } from './useWechatBinding.ts'
import { useWechatSwitches } from './useWechatSwitches.ts'
import { createWechatPage } from './wechatPage.ts'

type Wechat = ReturnType<typeof createWechat>
const key: InjectionKey<Wechat> = Symbol('wechat')

function createWechat() {
  const shared = createWechatPage()
  const binding = useWechatBinding(shared)
  // The switches get the loader from the binding, which therefore has to be created first.
  return { ...shared, ...binding, ...useWechatSwitches(shared, binding.loadWechatState) }
}

export function provideWechat() {
  const wechat = createWechat()
  provide(key, wechat)
  void wechat.loadWechatState()
  return wechat
}

export const useWechat = () => inject(key) as Wechat
