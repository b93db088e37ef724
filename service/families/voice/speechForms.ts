/*
 * Checks what comes in with speech. Text is trimmed before its length is measured, so blank text
 * is refused. An upload is judged by its bytes alone.
 */
import * as v from 'valibot'
import type { Sound } from '../../engines/engines.ts'
import { Refusal } from '../../guards/refusal.ts'
import { textUpTo } from '../../guards/schemas.ts'
import { soundKind } from '../../guards/sounds.ts'

export const optionalText = (most: number) => v.optional(textUpTo(most))

export const speechFields = {
  text: v.pipe(v.string(), v.trim(), v.minLength(1), v.maxLength(1000)),
  source: optionalText(100),
  voice_id: optionalText(500),
  style: optionalText(2000),
}

/** Uploaded audio with the type that it really has. */
export function uploadedSound(base64: string): Sound & { ending: string } {
  // Node skips characters that aren't base64 instead of throwing, so garbage is only caught by the
  // check below.
  const bytes = Buffer.from(base64, 'base64')
  const kind = soundKind(bytes)
  if (!kind) throw new Refusal(400, '这不是可用的音频')
  return { bytes, type: kind.type, ending: kind.ending }
}
