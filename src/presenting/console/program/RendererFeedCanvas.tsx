import Box from '@mui/material/Box'
import { useEffect, useRef, useState } from 'react'
import type { SlideRenderState } from '../../../layers/renderState.ts'
import { createLiveRenderer } from '../../output/liveRenderer.ts'
import { createRenderStates } from '../../output/renderStates.ts'

/** Enough to see that a screen follows; more would take the graphics card's time from the room. */
const feed = { fps: 15, afterMs: 120 }

interface Props {
  state: SlideRenderState | null
  tileHeightPx: number
  emptyLabel?: string
}

/** What a renderer shows, small and moving. It fills its parent. */
export function RendererFeedCanvas({ state, tileHeightPx, emptyLabel = 'Waiting for content' }: Props) {
  const host = useRef<HTMLDivElement>(null)
  const [states] = useState(createRenderStates)
  const [hasFailed, setFailed] = useState(false)
  const hasState = state !== null
  const resolution = (Math.ceil(tileHeightPx / 45) * 45 * devicePixelRatio) / (state?.height ?? 1080)
  useEffect(() => {
    // The outputs and the program draw theirs first.
    const timer = setTimeout(() => states.set(state), feed.afterMs)
    return () => clearTimeout(timer)
  }, [state, states])
  useEffect(() => {
    if (!hasState) return undefined
    let isInSight = true
    const element = host.current!
    const options = { states, element, resolution, fps: feed.fps, surface: 'feed', isFeed: true }
    const renderer = createLiveRenderer({ ...options, isOutOfSight: () => !isInSight })
    const watch = new IntersectionObserver((entries) => {
      isInSight = entries.at(-1)!.isIntersecting
      if (isInSight) renderer.refresh()
    })
    watch.observe(element)
    renderer.start().catch((error: unknown) => {
      console.error('[RendererFeedCanvas] RenderEngine init failed:', error)
      setFailed(true)
    })
    return () => {
      watch.disconnect()
      void renderer.stop()
    }
  }, [hasState, resolution, states])
  return (
    <Box
      ref={host}
      sx={{ position: 'absolute', inset: 0, display: 'grid', placeItems: 'center', pointerEvents: 'none' }}
    >
      {(hasFailed || !hasState) && (
        <Box component="span" sx={{ fontSize: 10, color: 'rgba(255,255,255,0.6)' }}>
          {hasFailed ? 'Preview unavailable' : emptyLabel}
        </Box>
      )}
    </Box>
  )
}
