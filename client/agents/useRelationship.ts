import { computed, type Ref, ref } from 'vue'
import type { Agent } from '../../contract/characters/agent.ts'
import { listOf, optionalText, recordOf } from '../../contract/fields.ts'
import { hasFailedLoads, NOT_LOADED } from '../kit/failedLoads.ts'
import { DAY_MS } from '../kit/time.ts'
import { lifeClient } from '../life/lifeClient.ts'
import { agentStore } from '../shell/stores/agentStore.ts'

const STRANGERS = '刚认识'

function knownForText(knownSince: string | undefined, now: number) {
  if (!knownSince) return STRANGERS
  const days = Math.floor((now - new Date(knownSince).getTime()) / DAY_MS)
  return `认识${Math.max(1, days || 1)}天`
}

/** The earliest time in a relationship's history, else now. */
const firstMeeting = (history: unknown) =>
  listOf(history, (entry) => optionalText(recordOf(entry).ts)).sort()[0] ?? new Date().toISOString()

/** How close the user and an agent are, and since when they have known each other. */
export function useRelationship(agent: Readonly<Ref<Agent | undefined>>) {
  const relationshipLabel = ref(STRANGERS)

  /** Also gives the stored agent its `known_since` when it has none yet. */
  async function loadRelationship(key: string) {
    try {
      const relationship = await lifeClient.relationship(key)
      if (!relationship) return
      relationshipLabel.value = [relationship.emoji, relationship.level || STRANGERS]
        .filter(Boolean)
        .join(' ')
      // The record passed by another screen may lack a date that the stored one has
      const stored = await agentStore.findAgent(key)
      if (stored && !stored.known_since)
        await agentStore.patchAgent(key, { known_since: firstMeeting(relationship.history) })
    } catch {
      // The next visit asks again
      if (hasFailedLoads.value) relationshipLabel.value = NOT_LOADED
    }
  }

  return {
    relationshipLabel,
    knownText: computed(() => knownForText(agent.value?.known_since, Date.now())),
    loadRelationship,
  }
}
