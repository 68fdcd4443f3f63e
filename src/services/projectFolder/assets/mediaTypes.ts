const types: Record<string, string> = {
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  png: 'image/png',
  webp: 'image/webp',
  gif: 'image/gif',
  avif: 'image/avif',
  bmp: 'image/bmp',
  svg: 'image/svg+xml',
  mp4: 'video/mp4',
  m4v: 'video/mp4',
  mov: 'video/quicktime',
  webm: 'video/webm',
  mkv: 'video/x-matroska',
  avi: 'video/x-msvideo',
  wmv: 'video/x-ms-wmv',
  mpg: 'video/mpeg',
  mpeg: 'video/mpeg',
  mts: 'video/mp2t',
  mp3: 'audio/mpeg',
  m4a: 'audio/mp4',
  wav: 'audio/wav',
  ogg: 'audio/ogg',
  pdf: 'application/pdf',
  json: 'application/json',
  txt: 'text/plain',
}
const unknownType = 'application/octet-stream'

/** Other endings of the same files: Windows calls photos from the web so, also those that are pasted into decks. */
const otherEndings: Record<string, string> = { jfif: 'jpg', jpe: 'jpg' }
export function getExtensionFromFilename(name: string): string {
  const ending = /\.([a-z0-9]{1,10})$/i.exec(name)?.[1]?.toLowerCase() ?? ''
  return otherEndings[ending] ?? ending
}
/** Without parameters such as "; charset=utf-8"; "bin" for a type that nobody knows. */
export function getExtensionFromMimeType(mimeType: string): string {
  const type = mimeType.split(';')[0]!.trim().toLowerCase()
  return Object.keys(types).find((extension) => types[extension] === type) ?? 'bin'
}
export const getMimeTypeFromFilename = (name: string): string => types[getExtensionFromFilename(name)] ?? unknownType
export const extensionFor = (name: string, mimeType: string): string =>
  getExtensionFromFilename(name) || getExtensionFromMimeType(mimeType)

const converted: Record<string, string> = {
  psd: 'psd',
  psb: 'psd',
  heic: 'heic',
  heif: 'heic',
  tif: 'tiff',
  tiff: 'tiff',
}
/** The format of a picture that no browser shows, so that it is converted before it is stored. */
export const formatToConvert = (name: string): string | undefined => converted[getExtensionFromFilename(name)]

export const mediaKindOfType = (mimeType: string): 'image' | 'video' | null =>
  (['image', 'video'] as const).find((kind) => mimeType.startsWith(`${kind}/`)) ?? null
export const mediaKindOfName = (name: string) => mediaKindOfType(getMimeTypeFromFilename(name))
