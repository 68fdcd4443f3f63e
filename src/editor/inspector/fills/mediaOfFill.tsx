import Box from '@mui/material/Box'
import { useEffect, useState, type ReactNode } from 'react'
import type { ImageFill, MediaSource, VideoFill } from '../../../fills/fill.ts'
import { extractPosterStill } from '../../../services/transcode/videoPosterStills.ts'
import { storeVideoPosterStillDeps } from '../../../previews/posterStills.ts'
import { resolveFillMediaUrl, proxyAddress } from '../../../renderer/fills/mediaAddress.ts'
import { liveValues } from '../../../services/liveValues.ts'
import { buildResolverContext } from '../../../hooks/editorStore/resolverContext.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'

/** What is found for a key; undefined until then, and again as soon as the key is another. */
export function useFound<Value>(key: string, find: () => Promise<Value>): Value | undefined {
  const [held, setHeld] = useState<{ key: string; value: Value } | null>(null)
  useEffect(() => {
    let isWanted = true
    find().then(
      (value) => isWanted && setHeld({ key, value }),
      (error: unknown) => console.warn('[ClipInspector] Nothing was found for', key, error),
    )
    return () => void (isWanted = false)
    // The key names all that the search depends on.
    // eslint-disable-next-line react/exhaustive-deps
  }, [key])
  return held?.key === key ? held.value : undefined
}

export const mediaKey = ({ src, assetHash, assetRef }: MediaSource): string =>
  JSON.stringify([src, assetHash, assetRef])
export function addressOf(media: MediaSource): Promise<string | null> {
  const resolver = buildResolverContext(useEditorStore.getState())
  return resolveFillMediaUrl({ resolver, resolveScope: liveValues.scope(), sourceProjectPath: null }, media)
}

async function smallPicture(image: MediaSource): Promise<string | null> {
  const url = await addressOf(image)
  return url && proxyAddress({ fullResolution: false }, url, {})
}
async function posterOf(video: VideoFill): Promise<string | null> {
  const deps = storeVideoPosterStillDeps()
  return deps && extractPosterStill(video, deps)
}

interface Props {
  media: ImageFill | VideoFill
  isClip?: boolean
  sx: object
  /** Until there is a picture, and where there is none. */
  children?: ReactNode
}

/** A picture, or the poster of a clip, cut to its box. */
export function MediaThumbnail({ media, isClip = false, sx, children }: Props) {
  const video = media as VideoFill
  const url = useFound(`${mediaKey(media)}${isClip ? [video.posterTime, video.startTime].join() : ''}`, () =>
    isClip ? posterOf(video) : smallPicture(media),
  )
  if (!url) return children
  return (
    <Box
      component="img"
      alt=""
      src={url}
      loading="lazy"
      decoding="async"
      draggable={false}
      sx={{ flexShrink: 0, objectFit: 'cover', borderRadius: '3px', ...sx }}
    />
  )
}

/** The name that a person knows a medium by; none where its file is named by its content. */
export function mediaName({
  src = '',
  originalAssetPath,
}: MediaSource & { originalAssetPath?: string }): string | undefined {
  const last =
    /^(data|blob):/.test(src) && !originalAssetPath
      ? ''
      : (originalAssetPath ?? src)
          .split('?')[0]!
          .split(/\/|%2F/i)
          .at(-1)!
  if (!last || /^[\da-f-]{32}/i.test(last)) return undefined
  try {
    return decodeURIComponent(last)
  } catch {
    return last
  }
}
