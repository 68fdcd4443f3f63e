import { useEffect, useLayoutEffect, useRef } from 'react'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { isInDialog, isEditableTarget, onKeys } from '../../../ui/keys/keyRouter.ts'
import * as gesture from '../gesture.ts'
import { loneLayer } from '../handleDrag.ts'

type ModeField = '_distortEditLayerId' | '_featherEditLayerId'

/** Opens a mode for a layer, or closes it with null. The two take turns. */
export function openLayerMode(field: ModeField, layerId: string | null): void {
  useEditorStore.setState({ _distortEditLayerId: null, _featherEditLayerId: null, [field]: layerId })
  if (layerId) useEditorStore.getState().setActiveTool('select')
}

/** The layer that a mode is open for. The mode ends by itself when that layer is no longer the chosen one. */
export function useModeLayer(field: ModeField): string | null {
  const wanted = useEditorStore((state) => state[field])
  const isChosen = useEditorStore((state) => loneLayer(state)?.id === wanted)
  useEffect(() => {
    if (wanted && !isChosen) useEditorStore.setState({ [field]: null })
  }, [field, wanted, isChosen])
  return isChosen ? wanted : null
}

/** Enter and Escape end a mode, unless they were meant for a field. */
export function useEndKeys(end: (key: 'Enter' | 'Escape') => void): void {
  const latest = useRef(end)
  useLayoutEffect(() => {
    latest.current = end
  })
  useEffect(
    () =>
      onKeys('overlay', ({ key, target }) => {
        if ((key !== 'Enter' && key !== 'Escape') || isEditableTarget(target) || isInDialog(target)) return false
        gesture.cancel()
        latest.current(key)
        return true
      }),
    [],
  )
}
