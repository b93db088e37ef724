import DOMPurify from 'dompurify'
import { shallowRef, watch } from 'vue'
import type { PolicyDocument } from './policyDocuments.ts'

/** The text of a document's page as markup that can do nothing but be read. Its heading stands in the bar already. */
function policyMarkup(page: string, linksLeaveApp = false): string {
  const { body } = new DOMParser().parseFromString(page, 'text/html')
  for (const element of body.querySelectorAll('h1, script, style')) element.remove()
  for (const link of linksLeaveApp ? body.querySelectorAll('a') : []) {
    link.target = '_blank'
    link.rel = 'noopener'
  }
  return DOMPurify.sanitize(body, {
    USE_PROFILES: { html: true },
    ADD_ATTR: ['target'],
    FORBID_ATTR: ['style'],
    FORBID_TAGS: ['form', 'input', 'button', 'textarea', 'select'],
  })
}

/** What the page says while there is no document to show. */
interface PolicyNotes {
  loading: string
  failed: string
  unknown: string
}

/** Follows the document that is asked for; what comes for an earlier one is dropped. */
export function usePolicy(
  asked: () => PolicyDocument | undefined,
  notes: PolicyNotes,
  { linksLeaveApp = false } = {},
) {
  const shown = shallowRef({ note: notes.loading, markup: '' })

  async function read({ file }: PolicyDocument) {
    try {
      const reply = await fetch(`/${file}`, { cache: 'no-store' })
      if (reply.ok) return { note: '', markup: policyMarkup(await reply.text(), linksLeaveApp) }
    } catch {
      // Told like any other failure
    }
    return { note: notes.failed, markup: '' }
  }

  watch(
    asked,
    async (wanted) => {
      shown.value = { note: wanted ? notes.loading : notes.unknown, markup: '' }
      const answer = wanted && (await read(wanted))
      if (answer && asked() === wanted) shown.value = answer
    },
    { immediate: true },
  )
  return shown
}
