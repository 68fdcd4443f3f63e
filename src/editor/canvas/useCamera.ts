import { useMemo } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { Camera } from './stage.ts'

export function useCamera(): Camera {
  const { x, y } = useEditorStore((state) => state.cameraPosition)
  const zoom = useEditorStore((state) => state.cameraZoom)
  return useMemo(() => ({ x, y, zoom }), [x, y, zoom])
}
