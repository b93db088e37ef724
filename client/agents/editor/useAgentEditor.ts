/*
 * Holds the form of the create tab and carries it through opening, editing, saving and closing.
 * `editingId` decides between creating and patching, and `edits` knows which fields differ from
 * what was last read or saved. Since the user can open another agent while a request runs, the id
 * is captured before each request and compared afterwards. `latest` likewise keeps an outdated
 * deep link or save from moving the page.
 */
import { onMounted, reactive, ref } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import type { Agent } from '../../../contract/characters/agent.ts'
import { useGeneratedPictures } from '../../characters/shared/useGeneratedPictures.ts'
import { usePortrait } from '../../characters/shared/usePortrait.ts'
import { trackEdits } from '../../kit/edits.ts'
import { tabStorage } from '../../kit/storage.ts'
import { mayDiscard, useUnsaved } from '../../kit/unsaved.ts'
import { useLatest } from '../../kit/useLatest.ts'
import { failureText, Refusal } from '../../shell/requests/replies.ts'
import { useWrite } from '../../shell/requests/useWrite.ts'
import { CREATE_BACK_KEY } from '../../shell/router.ts'
import { agentStore } from '../../shell/stores/agentStore.ts'
import type { AgentPageState } from '../agentPage.ts'
import { showPageNotice } from '../pageNotice.ts'
import { closeTarget, formOf, longTexts, problemOf } from './agentForm.ts'
import { usePersonaDraft } from './usePersonaDraft.ts'

export type AgentEditor = ReturnType<typeof useAgentEditor>

const tellSaveFailure = (failure: unknown) => showPageNotice(failureText(failure, '保存失败，请重试'))

/** The state of the create tab. It lives as long as the agents page, since the list tab fills it. */
export function useAgentEditor(page: AgentPageState) {
  const route = useRoute()
  const router = useRouter()
  const latest = useLatest()
  const { write, isBusy: isSaving } = useWrite()
  const form = reactive(formOf({ emoji: '🤖' }))
  const edits = trackEdits(form)
  // Makes the preset the starting point, so that an untouched form doesn't count as unsaved.
  edits.saved(form)
  /** Empty for a new agent. */
  const editingId = ref('')
  /** Kept over a failed save, which may have arrived after all: the next try then makes no second agent. */
  let newId: string | undefined
  useUnsaved(edits.hasChanges, isSaving)

  const pictures = useGeneratedPictures(editingId, {
    noCharacter: () => showPageNotice('请先创建并保存智能体'),
    loadFailed: () => showPageNotice('加载图片列表失败'),
    deleted: () => showPageNotice('已删除'),
    deleteFailed: () => showPageNotice('删除失败'),
  })
  const portrait = usePortrait(editingId, {
    uploaded: (note) => `✅ ${note ?? '上传成功，已保存为生图参考图'}`,
    deleted: '✅ 已删除',
    analysing: '处理中...',
    analysed: (note) => `✅ ${note ?? '参考图已保存，将直接用于图生图'}`,
    notAnalysed: (error) => `❌ ${error ?? '分析失败'}`,
    failed: (reason) => `❌ ${reason}`,
  })

  // Moves the whole state to another agent, or to a new one without an argument. The pictures and
  // the portrait are cleared too, as they belong to the former id.
  function fillForm(agent?: Agent) {
    edits.forget()
    edits.read(formOf(agent))
    editingId.value = agent?.id ?? ''
    // The next new agent must get an id of its own; with the old one it would be saved under the
    // id of the agent before it.
    newId = undefined
    pictures.clear()
    portrait.clear()
  }

  // Asks the user only if there is something to lose.
  const maySwitch = async () => !edits.hasChanges() || mayDiscard()

  async function loadAgentForEdit(agent: Agent) {
    if (!(await maySwitch())) return
    fillForm(agent)
    void portrait.load()
    page.switchTab('create')
    showPageNotice(`正在编辑「${agent.name}」`)
  }

  async function applyEditDeepLink() {
    // A query value may be a list when it is repeated in the address; the first one counts.
    const [id] = [route.query.edit].flat()
    if (!id) return
    const isCurrent = latest.begin()
    await agentStore.findAgent(id) // Waits for the list that the page has asked for
    // A save or another deep link that began meanwhile takes precedence over this one.
    if (!isCurrent()) return
    const agent = page.agents.value.find((listed) => listed.id === id)
    if (agent) return loadAgentForEdit(agent)
    showPageNotice('找不到该智能体')
    page.switchTab('list')
  }

  async function resetAgentForm() {
    if (await maySwitch()) fillForm()
  }

  // Copies the tags as well, so a snapshot doesn't change when the user edits the form during a
  // request.
  const formFields = () => ({ ...form, tags: [...form.tags] })

  function newRecord(): Agent {
    // The id is made once per form, from the time in milliseconds, and used again by a retry until
    // `fillForm` clears it.
    newId ??= `a${Date.now()}`
    return { id: newId, ...formFields(), createdAt: new Date().toISOString() }
  }

  /** Sends the changes with what another device has written into the same texts since they were read. */
  async function saveChanges(id: string, fields: ReturnType<typeof edits.changes>) {
    // The merge functions are taken before the list is awaited, while `edits` still belongs to
    // this agent.
    const texts = longTexts.flatMap((field) => {
      const typed = fields[field]
      return typed === undefined ? [] : { field, typed, merge: edits.lineMerge(field) }
    })
    // The reload gives the merge the latest stored texts. Without a changed long text it isn't
    // needed.
    if (texts.length > 0) await agentStore.loadAgents(true)
    const stored = agentStore.getAgentById(id)
    // If the agent is not in the list, there is nothing to merge with and the typed text goes out
    // as it is.
    const whole = texts.map(({ field, typed, merge }) => [
      field,
      stored ? merge(formOf(stored)[field], typed) : typed,
    ])
    const updatedAt = new Date().toISOString()
    // The merged texts come after `fields`, so that they replace the typed ones.
    return agentStore.patchAgent(id, { ...fields, ...Object.fromEntries(whole), updatedAt })
  }

  async function saveAgentForm() {
    const problem = problemOf(form)
    if (problem) return showPageNotice(problem)
    if (isSaving.value) return
    const { name } = form
    const id = editingId.value
    const isCurrent = latest.begin()
    // Taken before the first await: only these values may count as saved later, not what is typed
    // during the request.
    const fields = id ? edits.changes() : formFields()
    const save = () => (id ? saveChanges(id, fields) : agentStore.saveAgent(newRecord()))
    const tell = (failure: unknown) => {
      // A refusal is a definite no. Any other failure may hide a write that arrived, so the fields
      // are noted as unanswered, provided the same stored agent is still open.
      if (!(failure instanceof Refusal) && id && id === editingId.value) edits.leftUnanswered(fields)
      tellSaveFailure(failure)
    }
    if (!(await write(save, tell))) return
    void page.reloadAgentList()
    showPageNotice(id ? `✅ 智能体「${name}」更新成功！` : `🎉 智能体「${name}」创建成功！`)
    if (id !== editingId.value) return // Another agent was opened meanwhile
    edits.saved(fields)
    // For a new agent the id is set now, so the next save patches the agent just created instead
    // of creating another.
    if (edits.hasChanges()) {
      editingId.value = id || (newId ?? '') // What was typed during the save waits for the next one
      return
    }
    fillForm()
    // Leaves only if no other deep link or save has begun and the user is still on the create tab.
    if (isCurrent() && page.tab.value === 'create') closeCreatePage()
  }

  /** A portrait needs an agent to belong to, so a new one is saved first as far as it is filled in. */
  async function uploadPortrait(file: File) {
    if (!editingId.value) {
      // The form's own values are recorded as saved, not the placeholder name. An empty name thus
      // stays empty, and one typed later counts as a change.
      const fields = formFields()
      const placeholder = { ...newRecord(), name: form.name || '未命名' }
      if (!(await write(() => agentStore.saveAgent(placeholder), tellSaveFailure))) return
      void page.reloadAgentList()
      editingId.value = placeholder.id
      edits.saved(fields)
    }
    await portrait.upload(file)
  }

  /** Saved at once for a stored agent, without the form's other changes. */
  function setImageMode(mode: string) {
    const id = editingId.value
    // Shown before the answer arrives. After a failure the choice stays in the form as an unsaved
    // change, which the next save sends.
    form.image_sharing = mode
    if (!id) return
    agentStore.patchAgent(id, { image_sharing: mode }).then((reply) => {
      // Marks only this field as saved, and only if the form still holds the agent for which it
      // was sent.
      if (reply.status !== 'ok') tellSaveFailure(reply.error)
      else if (id === editingId.value) edits.saved({ image_sharing: mode })
    }, tellSaveFailure)
  }

  function closeCreatePage() {
    const target = closeTarget(route.query.back, tabStorage.text(CREATE_BACK_KEY))
    // If the target can't be reached, the start page is opened instead.
    router.replace(target).catch(() => router.replace('/'))
  }

  window.__agentCreateCloseOne = () => {
    closeCreatePage()
    return true
  }
  onMounted(applyEditDeepLink)

  return reactive({
    form,
    editingId,
    isSaving,
    draft: usePersonaDraft(form, editingId),
    pictures,
    portrait,
    loadAgentForEdit,
    resetAgentForm,
    saveAgentForm,
    uploadPortrait,
    setImageMode,
    closeCreatePage,
  })
}
