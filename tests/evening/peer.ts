import { LLMock } from '@copilotkit/aimock'
import { spoken } from '../support/microphone.ts'
import { names, words } from './story.ts'

/** What every character says when the peer is the model. */
export const PEER_LINE = '嗯，我在听。'

/** Requests for a record are told apart by a phrase of their prompt. */
const records = {
  你是角色设计师: {
    name: names.agent,
    gender: 'female',
    identity: '咖啡师',
    setting: '你话不多，嘴硬心软。',
  },
  做成一个聊天角色: { persona: '温柔，爱叮嘱人。', memory: '- 约好周末去爬山' },
}

/** An independent OpenAI-style server, and the settings that make it a service's chat, speech and recognition model. */
export async function startPeer() {
  const peer = new LLMock({ port: 0 })
  for (const [phrase, record] of Object.entries(records)) {
    const asksForIt = ({ messages }: { messages: unknown }) =>
      [phrase, 'JSON'].every((part) => JSON.stringify(messages).includes(part))
    peer.on({ endpoint: 'chat', predicate: asksForIt }, { content: JSON.stringify(record) })
  }
  peer.on({ endpoint: 'chat' }, { content: PEER_LINE }, { chunkSize: 3 })
  peer.onSpeech(/./, { audio: Buffer.from(await spoken(PEER_LINE)).toString('base64'), format: 'wav' })
  peer.onTranscription({ transcription: { text: words.inCall } })
  return {
    settings: {
      MODEL_BASE_URL: `${await peer.start()}/v1`,
      MODEL_ID: 'chat-model',
      SPEECH_MODEL: 'speech-model',
      RECOGNITION_MODEL: 'recognition-model',
    },
    /** The paths that were called so far. */
    calls: () => [...new Set(peer.getRequests().map(({ path }) => path))].sort(),
    // Not awaited: after an aborted call fetch keeps a spare connection open for seconds
    stop: () => void peer.stop(),
  }
}
