import { useEffect, useRef, useSyncExternalStore } from 'react'
import { collabStatus } from '../../../hooks/collabSession/currentSession.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { clientToDesign } from '../stage.ts'

const tellEveryMs = 100

/** Tells the others in a session where the pointer is on the slide. Draws nothing. */
export function CollabPresenceBridge() {
  const mark = useRef<HTMLSpanElement>(null)
  const { phase } = useSyncExternalStore(collabStatus.subscribe, collabStatus.get)
  const zoom = useEditorStore((state) => state.cameraZoom)
  const slideId = useEditorStore((state) => state.activeSlideId)
  const formatId = useEditorStore((state) => state.activeFormatId)
  const isInSession = phase === 'hosting' || phase === 'joined'
  useEffect(() => {
    const stage = mark.current?.parentElement
    const canvas = stage?.closest('[data-canvas-host]')
    if (!isInSession || !stage || !canvas) return
    const tell = async (cursor: { x: number; y: number } | null) =>
      (await import('../../../hooks/collabSession/presence.ts')).publishCursor(cursor)
    let toldAt = 0
    const follow = (event: Event) => {
      if (event.timeStamp - toldAt < tellEveryMs) return
      toldAt = event.timeStamp
      const { clientX, clientY } = event as PointerEvent
      void tell(clientToDesign(clientX, clientY, stage.getBoundingClientRect(), zoom))
    }
    const leave = () => void tell(null)
    canvas.addEventListener('pointermove', follow)
    canvas.addEventListener('pointerleave', leave)
    return () => {
      canvas.removeEventListener('pointermove', follow)
      canvas.removeEventListener('pointerleave', leave)
      leave()
    }
  }, [isInSession, zoom, slideId, formatId])
  return <span ref={mark} hidden />
}
