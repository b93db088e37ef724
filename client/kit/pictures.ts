interface PictureLimits {
  /** The longer side at most, in pixels. */
  side: number
  type?: 'image/jpeg' | 'image/png' | 'image/webp'
  /** 0 to 1; ignored for PNG. */
  quality?: number
}

/** Width and height within `side`, never enlarged. */
function fittingSize(width: number, height: number, side: number) {
  const scale = Math.min(1, side / Math.max(width, height))
  return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) }
}

/** Scales a picked picture down and re-encodes it, which also drops its location and device metadata. */
export async function scalePicture(file: Blob, limits: PictureLimits): Promise<Blob> {
  const { side, type = 'image/jpeg', quality = 0.85 } = limits
  const bitmap = await createImageBitmap(file)
  try {
    const { width, height } = fittingSize(bitmap.width, bitmap.height, side)
    const canvas = document.createElement('canvas')
    canvas.width = width
    canvas.height = height
    const pen = canvas.getContext('2d')
    if (pen && type === 'image/jpeg') {
      // JPEG has no transparency: clear areas would turn black
      pen.fillStyle = 'white'
      pen.fillRect(0, 0, width, height)
    }
    pen?.drawImage(bitmap, 0, 0, width, height)
    return await new Promise((resolve, reject) => {
      const take = (blob: Blob | null) => (blob ? resolve(blob) : reject(new Error('图片处理失败')))
      canvas.toBlob(take, type, quality)
    })
  } finally {
    bitmap.close()
  }
}

export function toDataUrl(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(reader.result as string)
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(blob)
  })
}

/** Undefined for what is no base64 data address; throws when its data is damaged. */
export function fromDataUrl(address: string): Blob | undefined {
  const [head, type] = /^data:([^;,]*);base64,(?=.)/s.exec(address) ?? []
  if (!head) return
  const binary = atob(address.slice(head.length))
  const bytes = new Uint8Array(binary.length)
  for (let at = 0; at < binary.length; at++) bytes[at] = binary.charCodeAt(at)
  return new Blob([bytes], { type })
}
