import type { Fill, ImageFill, MediaSource, VideoFill } from '../../../fills/fill.ts'

const placing = ['transform', 'position', 'offset', 'scale', 'rotation']
export const without = <Values extends object>(values: Values | undefined, keys: readonly string[]): Values =>
  Object.fromEntries(Object.entries(values ?? {}).filter(([key]) => !keys.includes(key))) as Values

/** A new picture or clip begins unplaced, untrimmed and bound to nothing. */
export function withMedia(fill: Fill, { src, assetHash }: MediaSource): Partial<Fill> {
  const fresh = { src, ...(assetHash && { assetHash }), fit: 'cover' }
  const former = ['assetHash', 'assetRef', 'source', ...placing]
  if (fill.type === 'image')
    return { image: { ...without(fill.image, [...former, 'originalAssetPath', 'backgroundRemoval']), ...fresh } }
  return { video: { ...without(fill.video, [...former, 'liveInput', 'startTime', 'endTime', 'posterTime']), ...fresh } }
}

/** Without a variable the picture keeps the address that it had. */
export function withBinding(
  image: ImageFill | undefined,
  binding: { providerId: string; variableId?: string } | null,
): ImageFill {
  if (!binding?.variableId) return without(image, ['assetRef'])
  const { providerId, variableId } = binding
  return {
    src: '',
    ...without(image, ['source', ...placing]),
    fit: 'contain',
    assetRef: { binding: { providerId, variableId } },
  }
}

/** A place that was set by hand would overrule the fit and the alignment. */
export const withFitting = <Media extends ImageFill | VideoFill>(
  media: Media | undefined,
  fitting: Pick<Media, 'fit' | 'align'>,
): Media => ({
  ...without(media, placing),
  ...fitting,
})
