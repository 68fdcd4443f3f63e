import SwapVert from '@mui/icons-material/SwapVert'
import Box from '@mui/material/Box'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { Layer } from '../../layers/layer.ts'
import { ColorSwatch } from '../colors/ColorSwatch.tsx'
import { toHexColor } from '../colors/toHexColor.ts'
import { IconToggle } from '../inspector/IconToggle.tsx'
import { NumberField } from '../inspector/NumberField.tsx'
import { getLayerColor, getLayerLine, swapFillAndStroke, withLayerColor, withLayerLine } from './layerPaint.ts'

const rowLook = { display: 'grid', gridTemplateColumns: '64px auto 1fr', gap: 1, alignItems: 'center', minHeight: 28 }
const nameLook = { fontSize: 'var(--font-size-sm)', color: 'text.secondary' }

/** What fills the layers. Several take the same colour and line at once; one alone has its list of strokes. */
export function PaintLook({ layers }: { layers: readonly Layer[] }) {
  const layer = layers[0]!
  const pushHistory = () => useEditorStore.getState().pushHistory()
  const write = (patchOf: (layer: Layer) => Partial<Layer>) => {
    const state = useEditorStore.getState()
    const ids = new Set(layers.map(({ id }) => id))
    state.updateLayers(
      state.layers.filter(({ id }) => ids.has(id)).map((one) => ({ id: one.id, changes: patchOf(one) })),
    )
  }
  const color = getLayerColor(layer)
  const line = getLayerLine(layer)
  const lined = (change: { color?: string; width?: number }) => (one: Layer) =>
    getLayerLine(one) ? withLayerLine(one, change) : {}
  const isOnlyLine = layer.shape?.type === 'line'
  const swap = () => {
    write((one) => swapFillAndStroke(one) ?? {})
    pushHistory()
  }
  return (
    <>
      {!isOnlyLine && (
        <Box sx={rowLook}>
          <Box sx={nameLook}>Color</Box>
          <ColorSwatch
            label="Fill color"
            sizePx={28}
            color={color ?? 'transparent'}
            onChange={(next) => write((one) => withLayerColor(one, next))}
            onChangeComplete={pushHistory}
          />
          <Box sx={{ ...nameLook, display: 'flex', alignItems: 'center', justifyContent: 'space-between' }}>
            {color === null ? 'Picture or gradient' : color === 'transparent' ? 'None' : toHexColor(color)}
            <IconToggle name="Swap fill and stroke" disabled={!swapFillAndStroke(layer)} onClick={swap}>
              <SwapVert />
            </IconToggle>
          </Box>
        </Box>
      )}
      {line && (isOnlyLine || layers.length > 1) && (
        <Box sx={rowLook}>
          <Box sx={nameLook}>Line</Box>
          <ColorSwatch
            label="Line color"
            sizePx={28}
            color={line.paint.color ?? '#000000'}
            onChange={(next) => write(lined({ color: next }))}
            onChangeComplete={pushHistory}
          />
          <NumberField
            label="Line width"
            shortLabel="Width"
            value={line.width}
            min={0}
            decimals={1}
            onChange={(width) => write(lined({ width }))}
            onCommit={pushHistory}
          />
        </Box>
      )}
    </>
  )
}
