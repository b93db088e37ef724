/** The service's refusals arrive as a body too: as text or JSON in place of the audio. */
export const isAudio = (body: Blob) => body.size > 0 && !/^text\/|json/i.test(body.type)
