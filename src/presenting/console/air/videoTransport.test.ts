import { expect, it, vi } from 'vitest'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { videoManager } from '../../../renderer/video/VideoManager.ts'
import { applyVideoTransport } from '../../output/videoTransport.ts'
import { layerOf, startConsole } from '../consoleFixture.ts'
import { findTransportTarget, pauseClipsWithSound, playedPart, sendVideoTransport } from './videoTransport.ts'

const clip = (id: string, video: object, tier?: string) =>
  layerOf(id, {
    tier,
    shape: { type: 'rect', fills: [{ id: `${id}-fill`, type: 'video', visible: true, video }] } as never,
  })

it('acts on the clip of the background, here and on every output that is not held', () => {
  const sent = startConsole()
  const seek = vi.spyOn(videoManager, 'seek')
  const layers = [clip('small', { src: 's' }), clip('behind', { src: 'b', startTime: 10, endTime: 70 }, 'background')]
  const target = findTransportTarget({ layers })!
  expect(target).toEqual({ fillId: 'behind-fill', startTime: 10, endTime: 70, videoFillCount: 2, isBackground: true })
  expect(playedPart(target, { currentTime: 40, duration: 200 })).toEqual({ length: 60, position: 30 })
  const command = { op: 'seek', fillId: target.fillId, timeSec: 12 } as const
  sendVideoTransport(command)
  expect([sent, seek.mock.calls]).toEqual([[{ transport: command }], [['behind-fill', 12]]])
  useEditorStore.setState({ ovcHeldDestinationIds: { room: true } })
  sendVideoTransport(command)
  expect(sent).toHaveLength(1)
  for (const broken of [undefined, 'pause', { op: 'seek', fillId: 'x' }]) applyVideoTransport(broken)
  expect(seek).toHaveBeenCalledTimes(2)
})

it('stops the clips that sound, and neither a silent background nor the picture of a guest', () => {
  const sent = startConsole()
  const guest = { liveInput: { protocol: 'guest', source: 'ABCD/1' } }
  const layers = [
    clip('song', { src: 's', muted: false }),
    clip('sea', { src: 'b' }, 'background'),
    clip('guest', guest),
  ]
  pauseClipsWithSound({ layers } as Parameters<typeof pauseClipsWithSound>[0])
  expect(sent).toEqual([{ transport: { op: 'pause', fillId: 'song-fill' } }])
})
