/*
 * Checks the order in which a voice is chosen, with the user's agents and voice slots written to
 * device storage and cleared after each test.
 */
import { afterEach, expect, test } from 'vitest'
import { deviceStorage } from '../../kit/storage.ts'
import { resolveTtsVoice, voiceOfFirst } from './speakerVoice.ts'

afterEach(() => localStorage.clear())

test('a character’s own voice comes first, then the user’s active voice, then the default', () => {
  const designed = { source: 'mimo-voicedesign', voice_id: 'd1' }
  // The null entry shows that a broken record in the stored list is passed over.
  deviceStorage.setJson('wx_my_agents', [null, { name: '小满', voice: designed, tts_style: '轻声' }])
  deviceStorage.setJson('rerev_my_voices', {
    slots: [
      { id: 'c1', voiceType: 'clone' },
      { id: 'c2', voiceType: 'clone', localOnly: true },
      { id: 'd2', voiceType: 'voice_design' },
    ],
  })
  deviceStorage.setText('rerev_active_voice', 'c1')
  expect(resolveTtsVoice('小满')).toEqual({ ...designed, style: '轻声' })
  // The voice handed in by the caller also beats the active slot, which is c1 here.
  expect(resolveTtsVoice('顾砚', { source: 'mimo-preset', voice_id: '远山' }).voice_id).toBe('远山')
  expect(resolveTtsVoice('顾砚')).toEqual({ source: 'mimo-clone', voice_id: 'c1', style: '' })
  deviceStorage.setText('rerev_active_voice', 'c2')
  // A slot marked localOnly doesn't count, which leaves the default voice.
  expect(resolveTtsVoice('顾砚').voice_id).toBe('冰糖')
  deviceStorage.setText('rerev_active_voice', 'd2')
  expect(resolveTtsVoice('顾砚')).toEqual({ source: 'mimo-voicedesign', voice_id: 'd2', style: '' })
})

test('the older form of a voice counts only where it is asked for', () => {
  // The numeric id comes back as text, and the source gains the prefix it lacks: clone becomes
  // mimo-clone.
  const published = [{ voice: { id: 7, source: 'clone' } }]
  expect(voiceOfFirst(published).voice_id).toBe('冰糖')
  expect(voiceOfFirst(published, { takesOlderForm: true })).toEqual({
    source: 'mimo-clone',
    voice_id: '7',
    style: '',
  })
})
