// Who may import whom. Each entry is the beginning of a path, so a folder ends with a slash.

/** What the client's subsystems offer their neighbours. To share a module, add its line here. */
export const offered = [
  'account/backup/localData',
  'account/ResultLine',
  'account/SelectField',
  'account/TextFilesZone',
  'account/TextPreview',
  'account/flows/',
  'agents/groups/groupStore',
  'agents/useRelationship',
  'characters/deleteSkill',
  'characters/importedChat',
  'characters/shared/',
  'conversation/chatkit/',
  'home/backgrounds/',
  'home/weather',
  'life/lifeClient',
  'life/panel/LifePanel',
  'life/pet/petUnlocks',
  'life/useBigEventDecision',
  'media/music/musicClient',
  'media/music/sharedAudio',
  'media/studio/VoiceAssignPanel',
  'media/studio/voiceSlots',
  'media/voice/',
  'profile/support/feedbackClient',
  'profile/wallet/walletClient',
  'public/emojis/',
  'private_chat/privateChatClient',
]

/**
 * The shell knows screens only through its route table, and through files that it collects from all subsystems by name
 * (a glob, as for `overlays.ts`).
 */
export const routeTables = ['shell/routes']

/** The service's folders from the bottom up: each may import those before it. A new folder needs its place here. */
export const serviceLayers = [
  'store/',
  'guards/',
  'portraits/',
  'engines/',
  'money/',
  'writer/',
  'simulation/',
  'seeds/',
  'outside/',
  'families/',
]

/** Every layer may import the small modules at the service's root, and these: */
export const openToAllLayers = ['guards/pictures.ts']

/** So that no layer reaches the upper ones by way of the root, the modules there count as this layer. */
export const layerOfRoot = 'writer/'

/** The files that put the service together: they know every folder, and no folder knows them. */
export const serviceAssembly = ['main.ts', 'app.ts', 'openService.ts', 'operator.ts']
