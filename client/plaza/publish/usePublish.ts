/*
 * Holds the state of one opening of the publish dialog, for a new role as well as for an edit, and
 * carries out the publish. The form is filled from a character or from the published role, and
 * `filled` remembers those values, so that a later refresh replaces only what the user left alone.
 * `publishRole` checks age, consent and names, then `send` refreshes an edited role, passes a copy
 * of the form to `sendRole` and updates the local records once the service has accepted. A refusal
 * or failure leads back to the preview with the form intact.
 */
import { reactive, ref, shallowRef } from 'vue'
import { adultsOnly } from '../../../contract/account/identity.ts'
import type { Agent } from '../../../contract/characters/agent.ts'
import type { PlazaRole, PlazaRoleData } from '../../../contract/characters/plaza.ts'
import { recordOf, textOf } from '../../../contract/fields.ts'
import { toDataUrl } from '../../kit/pictures.ts'
import { isLongText, mayDiscard } from '../../kit/unsaved.ts'
import { requireAdult } from '../../shell/compliance/ageAnswer.ts'
import { askConsent, recordConsent } from '../../shell/compliance/consentLog.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { failureText, perhapsPublicText, Refusal } from '../../shell/requests/replies.ts'
import { readSettings } from '../../shell/settings.ts'
import { isThemeTitle } from '../curation/collections.ts'
import { fetchRoleData } from '../data/plazaClient.ts'
import { creatorTokenOf, storeCreatorToken } from '../data/storedRecords.ts'
import type { LayerTargets } from '../layers.ts'
import { usePlaza } from '../usePlaza.ts'
import {
  characterOfRole,
  formOfCharacter,
  formOfRole,
  publishedChatBackground,
  untouchedFields,
} from './publishForm.ts'
import { sendRole } from './sendRole.ts'

const MB = 1024 * 1024
const CONSENT = 'plaza_publish_role'
const consentText = {
  title: '公开前，请确认你的授权',
  body: [
    '发布后，角色信息（名称、头像、人设、聊天背景）将向其他用户公开，供其浏览、下载和使用；如一并上传声音，声音样本、克隆音色及由其合成的语音也将公开。',
    '请确认你拥有上述全部内容或已获得授权，且其中不含他人的肖像、声音、隐私信息或受保护的作品。',
    '上传的声音属于敏感个人信息，其他用户将能听到并使用；平台会用该声音生成打招呼语音。',
    '已被下载的副本会继续保留，因此发布无法完全撤回。',
  ].join('\n\n'),
  checkboxText:
    '我单独同意处理我的声音（声纹生物识别信息），并同意平台及其用户在上述范围内使用该角色与声音。不同意则不会上传任何内容。',
}

/** Pages served over plain HTTP have no source of UUIDs. */
const newRoleId = () =>
  crypto.randomUUID?.() ?? Date.now().toString(36) + Math.random().toString(36).slice(2, 8).padEnd(6, '0')

/**
 * Looks under the character's name, then its id, then takes the shared background. The first entry
 * found decides: if it is no data URL, the result is empty and the next one isn't tried.
 * Unreadable settings give an empty result too.
 */
async function chatBackgroundFromSettings({ id, name }: Agent): Promise<string> {
  const settings = await readSettings().catch(() => undefined)
  const perRole = recordOf(settings?.chat_background_per_role)
  return publishedChatBackground(perRole[name] || perRole[id] || settings?.chat_background)
}

/** One opening of the publish dialog. A publish that outlives the dialog touches no later one. */
export function usePublish({ role: edited, data, character: handed }: LayerTargets['publish']) {
  const { lists, records, creator } = usePlaza()
  // Moves from `uploading` to `reviewing` when the role itself is posted, and `publishRole` reads
  // that difference after a failure.
  const step = ref<'select' | 'preview' | 'uploading' | 'reviewing' | 'done'>(
    edited || handed ? 'preview' : 'select',
  )
  const isBusy = ref(false)
  // Shallow, so a change has to replace the whole object to be noticed.
  const character = shallowRef(handed)
  const form = reactive({ ...formOfCharacter(handed ?? { id: '', name: '' }), background: '' })
  const price = ref(edited?.price ?? 0)
  // Does for the price what `filled` does for the form.
  let filledPrice = price.value
  /** The picture in the crop dialog. */
  const cropSource = ref('')
  /** Kept over failed tries: the service may have taken one whose reply never came. */
  let id = edited?.id ?? newRoleId()
  /** False once another character has taken the place of the published one. */
  let isFromPublished = Boolean(edited)
  /** The form as it was last filled, which tells the user's own entries apart. */
  const filled = { ...form }

  // Merges a published state into the form. With `intro` filled as A and still A, a fresh B goes
  // into both `form` and `filled`; if the user typed C, both stay as they are and C still counts
  // as the user's at the next refresh.
  function fillFrom(role: PlazaRole, file: PlazaRoleData = {}) {
    const collection = role.collection || records.collectionNameOf(role.id) || ''
    const fresh = formOfRole({ ...role, collection }, file)
    const untouched = untouchedFields(form, filled, fresh)
    Object.assign(form, untouched)
    Object.assign(filled, untouched)
    // Compared before `filledPrice` moves on, else a price left alone would look changed.
    if (price.value === filledPrice) price.value = role.price
    filledPrice = role.price
    const asPublished = characterOfRole(role, file)
    // A data URL is a picture the user has just cropped, and it survives the refresh; otherwise
    // the published avatar is taken.
    const picked = character.value?.avatarImage
    character.value = {
      ...asPublished,
      avatarImage: picked?.startsWith('data:') ? picked : asPublished.avatarImage,
    }
  }

  /** Takes over what is published now, and rejects for a deleted role. */
  async function loadData(role: PlazaRole) {
    // Both must arrive before anything is filled in, so a failed data file leaves the form
    // unchanged. Once another character has been chosen the file isn't needed, but the role is
    // still looked up, to notice a deletion.
    const [now, file] = await Promise.all([
      lists.findOwnWork(role.id),
      isFromPublished ? fetchRoleData(role) : undefined,
    ])
    // Checked a second time, because the user may have chosen another character during the wait.
    if (isFromPublished) fillFrom(now, file)
  }

  // Fills the form at once with what the caller had at hand; the request below brings it up to
  // date.
  if (edited) fillFrom(edited, data)
  if (edited) loadData(edited).catch(() => {}) // Asked again before the save

  const holdsOwnText = () =>
    (['intro', 'appearance', 'backstory'] as const).some(
      (field) => form[field] !== filled[field] && isLongText(form[field]),
    )

  async function prefillPublishForm(chosen: Agent) {
    if (chosen.id === character.value?.id) return // The form keeps what was typed
    // Asked before anything changes, so a "no" leaves character, form and id as they were.
    if (holdsOwnText() && !(await mayDiscard())) return
    // Another character becomes another role. An edit keeps its id, and the chosen character then
    // takes the place of the published one under it.
    if (!edited) id = newRoleId()
    isFromPublished = false
    character.value = chosen
    price.value = 0
    Object.assign(form, formOfCharacter(chosen))
    // Makes the prefilled texts count as filled in, not as the user's own, so choosing yet another
    // character asks nothing.
    Object.assign(filled, form)
    if (form.chatBackground) return
    const fromSettings = await chatBackgroundFromSettings(chosen)
    // The settings may arrive after the user has moved on to another character, whose form must
    // not get this picture.
    if (character.value.id === chosen.id) form.chatBackground = fromSettings
  }

  /** A character's chat background serves as its cover too: both go at once, since the user sees one picture. */
  function removePublishBackground() {
    if (form.chatBackground === form.background) form.chatBackground = ''
    form.background = ''
  }

  // A failed read ends in a toast instead of a rejection, and the callers treat the missing result
  // as no picture.
  const readPicture = (file: Blob) =>
    toDataUrl(file).catch(() => showToast('图片读取失败，请换一张', 'error'))

  async function pickPublishBackground(file: File) {
    // Exactly 6 MB, 6,291,456 bytes, still passes. An unreadable file leaves the former background
    // in place.
    if (file.size > 6 * MB) showToast('背景图不能超过 6MB，请压缩后再选', 'error')
    else form.background = (await readPicture(file)) || form.background
  }

  // Only opens the crop dialog; the character changes when `takeCroppedAvatar` gets the result.
  async function pickPublishAvatar(file: File) {
    if (file.size > 15 * MB) showToast('头像原图不能超过 15MB，请换一张', 'error')
    else cropSource.value = (await readPicture(file)) || ''
  }

  async function takeCroppedAvatar(picture: Blob) {
    cropSource.value = ''
    const avatarImage = await readPicture(picture)
    if (!avatarImage || !character.value) return
    character.value = { ...character.value, avatarImage }
    form.name ||= character.value.name
  }

  function tellPublished(name: string, { review_status, voice_failed }: Record<string, unknown>) {
    // A pending review comes first, as a role that waits for it must not be announced as
    // published.
    if (review_status === 'pending') showToast('已提交，等待人工复核；通过后会自动上架', 'info')
    else if (voice_failed)
      showToast('角色已发布，但打招呼音频生成失败：所选音色暂不可用，请重传音色后再试', 'error')
    else showToast(`✅ 「${name}」${edited ? '修改已保存' : '已发布到广场'}`, 'success')
  }

  /** False when the service refused. */
  async function send(): Promise<boolean> {
    if (edited) {
      // Another device may have changed or deleted the role since the editor was opened
      await loadData(edited).catch((cause) => {
        // A refusal already says why, for instance that the role was deleted elsewhere. Other
        // failures get a text explaining that nothing was saved.
        if (cause instanceof Refusal) throw cause
        throw new Error('角色数据没能读取，为避免丢失设定，本次没有保存', { cause })
      })
    }
    // The form is copied, so typing during the upload doesn't alter what is sent. The token stays
    // undefined for a new role, which `sendRole` tells apart from an empty one.
    const publication = {
      id,
      creatorToken: edited && creatorTokenOf(id),
      creatorName: creator.plazaCreatorName.value,
      price: price.value,
      character: character.value as Agent,
      form: { ...form },
    }
    const { role, reply } = await sendRole(publication, () => {
      step.value = 'reviewing'
    })
    // A reply can report success and still carry a rejected review; both cases count as refused.
    if (!reply.success || reply.review_status === 'rejected') {
      showToast(textOf(reply.error) || (edited ? '保存失败' : '发布失败'), 'error')
      return false
    }
    records.notePublished(role.id, role.collection)
    lists.pool.value = []
    lists.changeRole(role.id, { collection: role.collection })
    // Stored only when the reply brings one, so a reply without a token doesn't wipe the one in
    // use.
    if (reply.creator_token) storeCreatorToken(role.id, textOf(reply.creator_token))
    // Else a second edit would start from the old texts
    if (edited) void lists.loadOwnWorks()
    tellPublished(role.name, reply)
    return true
  }

  async function publishRole() {
    if (!character.value || isBusy.value || !requireAdult(adultsOnly.publishRole)) return
    // Busy is checked again because the question takes time, and a second tap may have started a
    // publish meanwhile.
    if (!(await askConsent(CONSENT, consentText)).ok || isBusy.value) return
    recordConsent(CONSENT)
    if (!form.name.trim()) return showToast('请输入角色名称', 'error')
    // Theme collections own these titles, so an author's collection can't take one.
    if (isThemeTitle(form.collection.trim()))
      return showToast('这个合集名是主题合集保留名，换一个你自己的合集名吧', 'error')
    isBusy.value = true
    step.value = 'uploading'
    const isDone = await send().catch((failure) => {
      // The role itself was on its way when the connection was lost
      const perhapsPublic = step.value === 'reviewing' ? perhapsPublicText(failure) : undefined
      showToast(perhapsPublic ?? `发布失败: ${failureText(failure, '网络错误')}`, 'error')
    })
    // `send` gives false for a refusal and the catch gives undefined for a failure; both return to
    // the preview, where a retry uses the same id.
    step.value = isDone ? 'done' : 'preview'
    isBusy.value = false
  }

  return {
    isEditing: Boolean(edited),
    step,
    isBusy,
    character,
    form,
    price,
    cropSource,
    prefillPublishForm,
    pickPublishBackground,
    removePublishBackground,
    pickPublishAvatar,
    takeCroppedAvatar,
    publishRole,
  }
}

export type Publish = ReturnType<typeof usePublish>
