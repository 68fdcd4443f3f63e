import { useEffect } from 'react'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { Layer } from '../../../layers/layer.ts'
import { shapeParamsOf } from './shapeFields.ts'

/** The next shape that is drawn starts as the last chosen one of its kind. */
export function useRecordShapeParams(layer: Layer | undefined): void {
  useEffect(() => {
    if (layer?.type !== 'shape' || !layer.shape) return
    const state = useEditorStore.getState()
    const params = shapeParamsOf(layer.shape, layer)
    const { type: kind } = layer.shape
    if (params && JSON.stringify(params) !== JSON.stringify(state.lastShapeParamsByType[kind]))
      state.recordLastShapeParams(kind, params)
  }, [layer])
}
