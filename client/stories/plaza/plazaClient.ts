// The requests of the story plaza. Writes are sent once: they create, or wait for a model.

import { fieldsOf, listOf, optionalText, recordOf } from '../../../contract/fields.ts'
import { buys, openRequests } from '../../shell/requests/openRequests.ts'
import { at, checked } from '../../shell/requests/requestTable.ts'
import { ambientHash as hashOf } from '../ambient/ambientScenes.ts'
import { storyOf } from '../records.ts'
import { slowOnce, storyPath } from '../storyClient.ts'
import { uploadBook } from './library/shelves.ts'

/** Nobody can take a single book down again, so one whose answer was lost stays the same, however late it is sent. */
function publishing(story: object) {
  const book = JSON.stringify(story)
  // Earlier versions kept the whole book, not its hash
  const isKeptWhole = openRequests.find('story-book')?.about === book
  return buys('story-book', { about: isKeptWhole ? book : String(hashOf(book)) })
}

const items = (reply: unknown) => listOf(recordOf(reply).items)

export const plazaClient = {
  presets: checked(items, () => ['GET', '/api/story/presets']),
  rooms: checked(items, () => ['GET', '/api/story/rooms']),
  uploads: checked(items, () => ['GET', '/api/story/plaza/items']),
  item: checked(
    (reply) => fieldsOf(recordOf(reply).item),
    (id: string) => ['GET', at`/api/story/plaza/item/${id}`],
  ),
  /** As the service sends it: a paste also reads fields that the player has no use for. */
  ownStory: checked(
    (reply) => fieldsOf(recordOf(reply).story),
    (id: string) => ['GET', storyPath(id)],
  ),
  take: checked(
    (reply) => ({ story: storyOf(recordOf(reply).story), warning: optionalText(recordOf(reply).warning) }),
    (id: string) => ['makes', 'POST', at`/api/story/plaza/${id}/take`],
    slowOnce,
  ),
  parse: checked(
    (reply) => ({ parsed: recordOf(recordOf(reply).parsed), ai: recordOf(reply).ai === true }),
    (story: { kind: string; title: string; text: string }) => [
      'makes',
      'POST',
      '/api/story/plaza/parse',
      story,
    ],
    slowOnce,
  ),
  upload: checked(
    (reply) => uploadBook(recordOf(reply).item),
    (story: object) => [publishing(story), 'POST', '/api/story/plaza/upload', story],
    slowOnce,
  ),
}
