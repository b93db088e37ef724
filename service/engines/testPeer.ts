import { LLMock } from '@copilotkit/aimock'
import { onTestFinished } from 'vitest'

/** An independent OpenAI-style server for one test, and the settings that make it every model of a `testService`. */
export async function testPeer() {
  const peer = new LLMock({ port: 0 })
  const environment = {
    MODEL_BASE_URL: `${await peer.start()}/v1`,
    MODEL_KEY: 'sk-test',
    MODEL_ID: 'chat-model',
    VISION_MODEL: 'vision-model',
    PICTURE_MODEL: 'picture-model',
    SPEECH_MODEL: 'speech-model',
    RECOGNITION_MODEL: 'recognition-model',
  }
  // Not awaited: after an aborted call fetch keeps a spare connection open for seconds
  onTestFinished(() => void peer.stop())
  return { peer, environment }
}
