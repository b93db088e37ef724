interface PictureSize {
  width: number
  height: number
}

const sizes = new Map<string, PictureSize>()

/** The size of a picture that has loaded before, so that its space can be reserved when it is rendered again. */
export const pictureSize = (address: string) => sizes.get(address)

export function rememberPictureSize(
  { src, naturalWidth: width, naturalHeight: height }: HTMLImageElement,
  address = src,
) {
  if (width && height) sizes.set(address, { width, height })
}
