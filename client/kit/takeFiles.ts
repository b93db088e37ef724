/** The files picked in an input. It is emptied, since picking the same file again would else go unnoticed. */
export function takeFiles(input: HTMLInputElement | null | undefined): File[] {
  const files = [...(input?.files ?? [])]
  if (input) input.value = ''
  return files
}
