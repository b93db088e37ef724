const kinds = [
  { type: 'audio/wav', ending: 'wav', begins: /^RIFF.{4}WAVE/s },
  { type: 'audio/aac', ending: 'aac', begins: /^\xff[\xf0\xf1\xf8\xf9]/ },
  { type: 'audio/mpeg', ending: 'mp3', begins: /^(?:ID3|\xff[\xe0-\xff])/ },
  { type: 'audio/ogg', ending: 'ogg', begins: /^OggS/ },
  { type: 'audio/flac', ending: 'flac', begins: /^fLaC/ },
  { type: 'audio/mp4', ending: 'm4a', begins: /^.{4}ftyp/s },
  { type: 'audio/webm', ending: 'webm', begins: /^.E\xdf\xa3/s },
]

/** What kind of audio the bytes really are, whatever an upload claims; undefined for anything else. */
export function soundKind(bytes: Uint8Array): { type: string; ending: string } | undefined {
  const head = Buffer.from(bytes.subarray(0, 12)).toString('latin1')
  return kinds.find(({ begins }) => begins.test(head))
}
