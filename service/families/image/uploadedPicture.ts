import type { Context } from 'hono'
import { pictureKind } from '../../guards/pictures.ts'
import { readForm, UploadedFile } from '../../guards/requestBody.ts'

/** The picture in a form's field; undefined for anything that isn't one, whatever its name says. */
export async function uploadedPicture(c: Context, field: string): Promise<Uint8Array | undefined> {
  const form = await readForm(c)
  const file = form?.[field]
  return file instanceof UploadedFile && pictureKind(file.bytes) ? file.bytes : undefined
}

export const noPicture = { success: false, error: '请选择 PNG、JPG、GIF 或 WebP 图片' }
