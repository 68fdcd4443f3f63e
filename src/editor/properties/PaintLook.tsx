import SwapVert from '@mui/icons-material/SwapVert'
import Box from '@mui/material/Box'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { Layer } from '../../layers/layer.ts'
import { ColorSwatch } from '../../ui/colors/ColorSwatch.tsx'
import { toHexColor } from '../../ui/colors/toHexColor.ts'
import { IconToggle } from '../../ui/fields/IconToggle.tsx'
import { NumberField } from '../../ui/fields/NumberField.tsx'
import { useBoundColor } from '../../ui/colors/useBoundColor.ts'
import {
  fillsOf,
  getLayerColor,
  getLayerColorRef,
  getLayerLine,
  isMedium,
  swapFillAndStroke,
  withLayerColor,
  withLayerLine,
  type LineChange,
} from './layerPaint.ts'

const rowLook = { display: 'grid', gridTemplateColumns: '64px auto 1fr', gap: 1, alignItems: 'center', minHeight: 28 }
const nameLook = { fontSize: 'var(--font-size-sm)', color: 'text.secondary' }

function describeColor(layer: Layer, color: string | null): string {
  if (color) return color === 'transparent' ? 'None' : toHexColor(color)
  return fillsOf(layer).some(isMedium) ? 'Goes behind the picture' : 'Replaces the gradient'
}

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
  const colorRef = getLayerColorRef(layer)
  const painted = useBoundColor(color ?? '', colorRef)
  const line = getLayerLine(layer)
  const lined = (change: LineChange) => (one: Layer) => (getLayerLine(one) ? withLayerLine(one, change) : {})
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
            colorRef={colorRef}
            onChange={(next, followed) => write((one) => withLayerColor(one, next, followed))}
            onChangeComplete={pushHistory}
          />
          <Box sx={{ ...nameLook, display: 'flex', alignItems: 'center', justifyContent: 'space-between' }}>
            {describeColor(layer, color && painted)}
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
            colorRef={line.paint.colorRef}
            onChange={(next, followed) => write(lined({ color: next, colorRef: followed }))}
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
