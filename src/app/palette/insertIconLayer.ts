import { getActiveCanvasSize } from '../../hooks/editorStore/canvasSize.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { Layer } from '../../layers/layer.ts'
import { resolveBrandLayerDefaults } from '../../services/brands/brandDefaults.ts'

/** A new icon in the middle of the open slide, coloured as a new text would be. Null when there is no such icon. */
export async function insertIconLayer(pack: string, name: string): Promise<Layer | null> {
  const { createIconLayer } = await import('../../layers/icons/icons.ts')
  const state = useEditorStore.getState()
  const brand = resolveBrandLayerDefaults(state.activeBrandId, state.brandSnapshots, state.backgroundColor)
  const color = state.defaultForegroundColorUserSet
    ? state.defaultForegroundColor
    : (brand?.textFill?.color ?? '#ffffff')
  const weight = Number(brand?.icon?.weight) || undefined
  const icon = state.activeSlideId && createIconLayer({ pack, name, x: 0, y: 0, color, weight })
  if (!icon) return null
  const { width, height } = getActiveCanvasSize(state)
  state.addLayer({ ...icon, x: (width - icon.width) / 2, y: (height - icon.height) / 2 })
  return useEditorStore.getState().layers.at(-1)!
}
