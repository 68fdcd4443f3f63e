import { useEffect, useMemo, useState } from 'react'
import { findLeadVideoFill, type LeadVideo } from '../../layers/leadVideo.ts'
import type { Layer } from '../../layers/layer.ts'
import { knownDuration, playedSeconds, probeVideoDuration } from './videoLengths.ts'

interface SlideLayers {
  id: string
  layers: readonly Layer[]
}
interface Clip {
  slideId: string
  key: string
  video: LeadVideo
}

function listClips(slides: readonly SlideLayers[]): Clip[] {
  return slides.flatMap(({ id, layers }) => {
    const video = findLeadVideoFill(layers)
    return video?.src ? [{ slideId: id, key: video.assetHash ?? video.src, video }] : []
  })
}

/** Seconds by slide. What isn't known yet is measured, each clip once. */
export function useSlideVideoLengths(slides: readonly SlideLayers[]): ReadonlyMap<string, number> {
  const clips = useMemo(() => listClips(slides), [slides])
  const [measured, setMeasured] = useState<ReadonlyMap<string, number>>(new Map())
  useEffect(() => {
    let isCurrent = true
    for (const { slideId, key, video } of clips.filter((clip) => knownDuration(clip.key) === null))
      void probeVideoDuration(key, video.src).then((seconds) => {
        if (!isCurrent || seconds === null) return
        setMeasured((held) => new Map(held).set(slideId, playedSeconds(seconds, video)))
      })
    return () => {
      isCurrent = false
    }
  }, [clips])
  return useMemo(() => {
    const lengths = clips.flatMap(({ slideId, key, video }) => {
      const seconds = knownDuration(key)
      const length = seconds === null ? measured.get(slideId) : playedSeconds(seconds, video)
      return length === undefined ? [] : [[slideId, length] as const]
    })
    return new Map(lengths)
  }, [clips, measured])
}
