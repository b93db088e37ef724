/*
 * Turns named calls into descriptions of HTTP requests, which the wrapper around each one sends. A
 * description lists method, address, body and headers in that order; a write puts its effect in
 * front: `makes`, `sets` or a key of its own. Under `makes` the attempts of one call share a key,
 * while a second call gets a new one. The functions run anew at each call, so `authHeaders()`
 * picks up the login of that moment. Values placed in a path go through `at`, which escapes them:
 * the slug `a/b` stays one segment, `a%2Fb`.
 */
import { cloudServiceBase } from '../config.ts'
import type { FetchOptions } from './authFetch.ts'
import { authHeaders } from './loginTokens.ts'
import { at, audio, formOf, json, once, queryOf, slow } from './requestTable.ts'
import { type Effect, under } from './writeKeys.ts'

/** Imports create characters, so they are never repeated automatically. */
const slowOnce: FetchOptions = { ...slow, retries: 0 }

/**
 * The service's requests by name. The caller names, and must check, the reply's type: `apiClient.getMeta<Skill>(slug)`.
 */
export const apiClient = {
  health: json(() => ['GET', '/api/health']),
  listSkills: json(() => ['GET', '/api/skills']),
  createSkill: json((skill: object) => ['makes', 'POST', '/api/skills', skill]),
  uploadAvatar: json(
    (slug: string, file: Blob) => ['makes', 'POST', at`/api/skills/${slug}/avatar`, formOf('file', file)],
    slow,
  ),
  deleteSkill: json((slug: string) => ['makes', 'DELETE', at`/api/skills/${slug}`]),
  updateSkill: json((slug: string, skill: object) => ['sets', 'PUT', at`/api/skills/${slug}`, skill]),
  updateImageSharing: json((slug: string, value: unknown) => [
    'sets',
    'PATCH',
    at`/api/skills/${slug}/image-sharing`,
    { image_sharing: value },
  ]),
  getMeta: json((slug: string) => ['GET', at`/api/skills/${slug}/meta`]),
  getMemory: json((slug: string) => ['GET', at`/api/skills/${slug}/memory`]),
  getPersona: json((slug: string) => ['GET', at`/api/skills/${slug}/persona`]),
  supplementMemory: json(
    (slug: string, content: string) => ['makes', 'POST', at`/api/skills/${slug}/supplement`, { content }],
    slow,
  ),

  editMessage: json(
    (slug: string, content: string) => ['makes', 'POST', at`/api/chat/${slug}/edit`, { content }],
    slow,
  ),
  sendMessage: json(
    (slug: string, message: string, search = false) => [
      'makes',
      'POST',
      at`/api/chat/${slug}/send`,
      { message, search },
    ],
    slow,
  ),
  clearChat: json((slug: string) => ['sets', 'POST', at`/api/chat/${slug}/clear`]),
  getChatHistory: json((slug: string, choice: { limit?: number; before?: string } = {}) => [
    'GET',
    at`/api/chat/${slug}/history` + queryOf(choice),
  ]),
  getFollowup: json((slug: string) => ['GET', at`/api/chat/${slug}/followup`], slow),
  saveVoice: json(
    (slug: string, audioBase64: string, asr = '', duration = 0, mime = 'audio/wav') => [
      'makes',
      'POST',
      at`/api/chat/${slug}/voice/save`,
      { audio_b64: audioBase64, asr, duration, mime },
    ],
    slow,
  ),
  markVoice: json((slug: string, ts: string | number, audioUrl: string, duration: number, asr: string) => [
    'makes',
    'POST',
    at`/api/chat/${slug}/voice/mark`,
    { ts, audio: audioUrl, duration, asr },
  ]),
  searchHistory: json((slug: string, q: string) => ['sets', 'POST', at`/api/chat/${slug}/search`, { q }]),
  getSuggestions: json((slug: string) => ['makes', 'POST', at`/api/chat/${slug}/suggest`], slow),
  // Gives only the address and sends nothing, unlike the entries around it. Without a wrapper, no
  // options, effect or headers apply here, so whoever uses the address has to open or fetch it,
  // and awaiting the result yields the string, not the chat. The slug is still escaped:
  // `exportChat('a?b')` gives `/api/chat/a%3Fb/export`, where a raw question mark would end the
  // path early and turn the rest into a query.
  exportChat: (slug: string) => at`/api/chat/${slug}/export`,
  speakText: audio(
    (slug: string, text: string, kind = '') => [
      'makes',
      'POST',
      at`/api/chat/${slug}/tts`,
      kind ? { text, kind } : { text },
    ],
    slow,
  ),
  getArchived: json((slug: string) => ['GET', at`/api/chat/${slug}/archived`]),

  /** To write settings, use `changeSettings`: it keeps what others wrote. */
  getSettings: json(() => ['GET', '/api/settings']),
  updateSettings: json((settings: object) => ['sets', 'POST', '/api/settings', settings]),
  testModel: json((model: object) => ['sets', 'POST', '/api/settings/test', model], slow),

  getUserProfile: json(() => ['GET', '/api/user/profile']),
  updateUserProfile: json((profile: object) => ['sets', 'PUT', '/api/user/profile', profile]),
  getContextTier: json(() => ['GET', '/api/user/context-tier']),
  setContextTier: json((tier: string | null, slug: string | null) => [
    'sets',
    'PUT',
    '/api/user/context-tier',
    { tier, slug },
  ]),
  getCredits: json(() => ['GET', '/api/user/credits']),
  topupCredits: json((amount: number) => ['makes', 'POST', '/api/user/credits/topup', { amount }]),

  realnameVerify: json(
    (identity: object) => ['makes', 'POST', '/api/server/id2-verify', identity, authHeaders()],
    slow,
  ),
  realnameStatus: json(() => ['GET', '/api/server/realname-status', undefined, authHeaders()]),
  changePassword: json(
    (old: string, fresh: string) => [
      'makes',
      'PUT',
      '/api/server/password',
      { old_password: old, new_password: fresh },
    ],
    slow,
  ),
  sendCode: json((phone: string) => ['makes', 'POST', '/api/server/send-code', { phone }], slow),
  resetPassword: json(
    (phone: string, code: string, password: string) => [
      'makes',
      'POST',
      '/api/server/reset-password',
      { phone, code, new_password: password },
    ],
    slow,
  ),

  uploadFile: json((form: FormData) => ['makes', 'POST', '/api/import/upload', form], slowOnce),
  analyzeChat: json((chat: object) => ['makes', 'POST', '/api/import/analyze', chat], slowOnce),

  getStickers: json(() => ['GET', '/api/market/stickers']),
  uploadSticker: json((form: FormData) => ['makes', 'POST', '/api/market/stickers/upload', form], slow),
  getVoices: json(() => ['GET', '/api/market/voices']),
  uploadVoice: json((form: FormData) => ['makes', 'POST', '/api/market/voices/upload', form], slow),
  getPacks: json(() => ['GET', '/api/market/packs']),
  getPack: json((id: string) => ['GET', at`/api/market/packs/${id}`]),
  uploadPack: json((form: FormData) => ['makes', 'POST', '/api/market/packs/upload', form], slow),
  deletePack: json((id: string) => ['makes', 'DELETE', at`/api/market/packs/${id}`]),
  getRecent: json(() => ['GET', '/api/market/recent']),
  recordRecent: json((packId: string, stickerId: string) => [
    'makes',
    'POST',
    '/api/market/recent',
    { packId, stickerId },
  ]),

  listGeneratedImages: json((slug: string) => ['GET', at`/api/image/generated/${slug}`]),
  deleteGeneratedImage: json((slug: string, name: string) => [
    'makes',
    'DELETE',
    at`/api/image/generated/${slug}/${name}`,
  ]),

  plazaGetUploadUrl: once((file: object) => ['makes', 'POST', '/api/server/plaza/upload-url', file]),
  plazaList: json((choice: Record<string, string | number> = {}) => [
    'GET',
    `/api/server/plaza/list?${new URLSearchParams(Object.entries(choice).map(([key, value]) => [key, String(value)]))}`,
  ]),
  plazaDetail: once((id: string) => ['GET', cloudServiceBase + at`/api/plaza/agent/${id}`]),
  plazaReport: json((id: string, reason: string) => [
    'makes',
    'POST',
    at`/api/server/plaza/report/${id}`,
    { reason },
  ]),
  plazaLike: json((id: string) => ['makes', 'POST', at`/api/server/plaza/like/${id}`]),
  plazaUpload: once((character: object) => ['makes', 'POST', '/api/server/plaza/upload', character], slow),
  plazaReview: once((review: object) => ['makes', 'POST', '/api/server/plaza/review', review]),
  plazaGreetingUpdate: once((greeting: object) => [
    'makes',
    'POST',
    '/api/server/plaza/greeting-update',
    greeting,
  ]),
  plazaDownload: once((id: string, price: number) => [
    'makes',
    'POST',
    at`/api/server/plaza/download/${id}`,
    { price },
  ]),
  plazaDelete: once((id: string, creatorToken: string) => [
    'makes',
    'POST',
    at`/api/server/plaza/delete/${id}`,
    { creator_token: creatorToken },
  ]),

  proactiveStatus: json(() => ['GET', '/api/proactive/status']),
  proactiveSettings: json((settings: object) => ['sets', 'POST', '/api/proactive/settings', settings]),
  proactiveCollect: json(() => ['GET', '/api/proactive/collect']),

  mimoVoices: json(() => ['GET', '/api/mimo-tts/voices']),
  mimoUploadUrl: json((file: object) => ['makes', 'POST', '/api/mimo-tts/upload-url', file]),
  mimoUpload: json(
    (file: File, name: string = file.name) => [
      'makes',
      'POST',
      '/api/mimo-tts/upload',
      formOf('file', file, name),
    ],
    slow,
  ),
  mimoClone: json((voice: object) => ['makes', 'POST', '/api/mimo-tts/clone', voice], slow),
  mimoOneShot: json((voice: object) => ['makes', 'POST', '/api/mimo-tts/one-shot', voice], slow),
  mimoVoiceDesign: audio((desc: string) => ['makes', 'POST', '/api/mimo-tts/voice-design', { desc }], slow),
  mimoVoiceDesignPublish: json(
    (voice: object) => ['makes', 'POST', '/api/mimo-tts/voice-design/publish', voice],
    slow,
  ),
  mimoOptimizeDesc: json(
    (desc: string, rewriting: Effect) => [rewriting, 'POST', '/api/mimo-tts/optimize-desc', { desc }],
    slow,
  ),
  /** `place`: which of the bought slots this is. Each is paid once, however often and late it is asked for again. */
  mimoUnlockSlot: json(
    (place: number) => [under(`voice-slot-${place}`), 'POST', '/api/mimo-tts/unlock-slot'],
    slow,
  ),
  mimoFreeListenCount: json(() => ['GET', '/api/mimo-tts/free-listen-count']),
  // Like `exportChat`, this returns an address at once and no promise of a reply, so it can go
  // wherever an address is wanted, such as the source of an audio element. `mimoSpeak` below is
  // different: it is a write that is sent when it is called. Putting this entry into such a
  // wrapper would change what its callers receive. The id is escaped as one path segment, so `a/b`
  // becomes `a%2Fb` and can't lead to another path.
  mimoPreviewUrl: (id: string) => at`/api/mimo-tts/preview/${id}`,
  mimoSpeak: audio(
    (text: string, source: string, voiceId: string) => [
      'makes',
      'POST',
      '/api/mimo-tts/speak',
      { text, source, voice_id: voiceId },
    ],
    slow,
  ),
  mimoDeleteVoice: json((id: string) => [
    'makes',
    'DELETE',
    at`/api/mimo-tts/voices/${id}`,
    undefined,
    { 'Content-Type': 'application/json' },
  ]),
  mimoUnpublish: json((id: string, type: string, creator: string) => [
    'makes',
    'POST',
    '/api/mimo-tts/unpublish',
    { id, type, creator },
  ]),
  mimoManageList: json(() => ['GET', '/api/mimo-tts/manage/list']),
  mimoManageAction: json((id: string, type: string, action: string) => [
    'makes',
    'POST',
    at`/api/mimo-tts/manage/${id}/${action}`,
    { type },
  ]),
  /** Not `slow`: the user is waiting for the transcript. */
  mimoAsr: json((audioBase64: string, mime = 'audio/wav', language = 'auto') => [
    'makes',
    'POST',
    '/api/mimo-tts/asr',
    { audio_base64: audioBase64, mime, language },
  ]),
}
