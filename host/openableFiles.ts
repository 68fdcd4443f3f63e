export const mediaEndings: Record<string, string[]> = {
  image: 'png jpg jpeg gif webp svg avif heic heif bmp tif tiff psd'.split(' '),
  video: 'mp4 mov m4v webm avi mkv mpg mpeg'.split(' '),
  audio: 'mp3 wav aac m4a ogg oga flac aif aiff'.split(' '),
}
const openable = new Set([
  ...Object.values(mediaEndings).flat(),
  ...'pdf txt md csv rtf ttf otf woff woff2 hesk heskproject pro probundle'.split(' '),
])

/** Programs and scripts never open this way, whatever dots and blanks their names end in. */
export function isOpenableWithDefaultApp(path: unknown): boolean {
  if (typeof path !== 'string' || !path || path.includes('\0')) return false
  const name = path
    .replace(/[/\\]+$/, '')
    .split(/[/\\]/)
    .at(-1)!
    .replace(/[. ]+$/, '')
  const dot = name.lastIndexOf('.')
  return dot > 0 && openable.has(name.slice(dot + 1).toLowerCase())
}
