import { expect, it, vi } from 'vitest'
import { createFill } from '../../fills/createFill.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { Layer } from '../../layers/layer.ts'
import { videoManager } from '../../renderer/video/VideoManager.ts'
import { sessionClock } from './access.ts'
import { ovBackgroundClockForAdvance } from './backgroundPlayback.ts'

it('tells how long a background has been on, whatever its speed', () => {
  vi.spyOn(sessionClock, 'now').mockReturnValue(100_000)
  vi.spyOn(videoManager, 'getVideoState').mockReturnValue({ isPlaying: true, currentTime: 7, duration: 60 })
  const video = { src: 'hills.mp4', fit: 'cover' as const, startTime: 2, playbackRate: 0.5 }
  const layers = [{ id: 'hills', tier: 'background', fills: [createFill('video', { video })] } as unknown as Layer]
  const { ctrlActiveRenderState } = useEditorStore.getState()
  useEditorStore.setState({ ctrlActiveRenderState: { ...ctrlActiveRenderState, layers } })
  expect(ovBackgroundClockForAdvance()).toEqual({ bgShownAt: 90_000 })
})
