/*
 * Joins the group page's state, the message actions and the cards into one object, and shares it
 * with the components below the conversation view.
 */
import { type InjectionKey, inject, provide } from 'vue'
import { useCards } from '../cards/useCards.ts'
import { type GroupPage, useGroupPage } from '../groupPage.ts'
import { useMessageActions } from './useMessageActions.ts'

const createGroupChat = (page: GroupPage) => ({ ...page, ...useMessageActions(page), ...useCards(page) })
type GroupChatState = ReturnType<typeof createGroupChat>

const key: InjectionKey<GroupChatState> = Symbol('group chat')

/** Provides the page's state plus the state that only the conversation view needs. */
export function provideGroupChat() {
  const chat = createGroupChat(useGroupPage())
  provide(key, chat)
  return chat
}

/**
 * Only for components below the one that called `provideGroupChat`; elsewhere `inject` finds
 * nothing.
 */
export const useGroupChat = () => inject(key) as GroupChatState
