// Continuing a pasted passage.
import { reactive } from 'vue'
import type { Difficulty } from '../../../contract/play/story.ts'
import { isLongText } from '../../kit/unsaved.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { takePassage } from '../fanficHandoff.ts'
import type { StoryCore } from '../page/pageState.ts'
import type { StoryWays } from '../page/useOpenStory.ts'
import { storyClient } from '../storyClient.ts'

const MOST_MEMBERS = 6
const PREMISE_END = 300
const DETAIL_END = 900
const PREMISE_LEAD = '同人续写。以下是用户提供的已有正文/设定，要顺着它的语气和设定继续，不要另起一个故事：'

const emptyForm = () => ({ title: '', text: '', castText: '', difficulty: 'normal' as Difficulty })
type FanficForm = ReturnType<typeof emptyForm>

function fanficBody(form: FanficForm) {
  const text = form.text.trim()
  // "阿芦、江晚 顾南" gives three members. Names after the sixth are dropped, and without any the cast is
  // the single "旁白".
  const names = form.castText
    .split(/[、,，\s]+/)
    .filter(Boolean)
    .slice(0, MOST_MEMBERS)
  // A text of 1000 characters puts the first 300 into the premise and the next 600 into the
  // detail; the opening carries it whole.
  return {
    title: form.title.trim() || '续写',
    world: {
      premise: PREMISE_LEAD + text.slice(0, PREMISE_END),
      detail: text.slice(PREMISE_END, DETAIL_END),
    },
    cast: (names.length > 0 ? names : ['旁白']).map((name) => ({ name, persona: '', secret: '' })),
    difficulty: form.difficulty,
    opening: text,
  }
}

export function useFanfic({ state, joined }: StoryCore, { showView, startStory }: StoryWays) {
  const form = reactive(emptyForm())
  /** The passage that the form opened with. */
  let given = ''

  joined.openFanficForm = () => {
    // The passage comes last, so that its fields win over the empty ones.
    Object.assign(form, emptyForm(), takePassage())
    given = form.text
    showView('fanfic')
  }

  async function continueFanfic() {
    if (state.isCreating) return
    if (!form.text.trim()) return showToast('先把要接着写的那段贴进来', 'error')
    showToast('正在接上这一段…')
    await startStory(() => storyClient.create(fanficBody(form)), '续写失败，再点一次试试')
  }

  // Only the text counts as typed work, and only when it is long and differs from what was handed
  // over; a title or names alone don't.
  return { form, holdsTyped: () => form.text !== given && isLongText(form.text), continueFanfic }
}
