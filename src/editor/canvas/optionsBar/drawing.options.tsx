import Box from '@mui/material/Box'
import { useShallow } from 'zustand/react/shallow'
import type { DrawingSettings } from '../../../hooks/editorStore/canvasSlice.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { createShapeLayer } from '../../../layers/factories.ts'
import { ColorSwatch, type ColorSwatchProps } from '../../../ui/colors/ColorSwatch.tsx'
import { getLayerColor } from '../../properties/layerPaint.ts'
import { drawingInk } from '../tools/ink.ts'
import { CompactNumberField, type ToolOptions } from './barParts.tsx'

const { getState } = useEditorStore

const BarColor = ({
  label,
  ...swatch
}: Pick<ColorSwatchProps, 'label' | 'color' | 'onChange' | 'onSetNone' | 'showBorder'>) => (
  <Box sx={{ display: 'flex', alignItems: 'center', gap: 0.75, px: 0.5, fontSize: 'var(--font-size-sm)' }}>
    {label}
    <ColorSwatch label={label} sizePx={20} {...swatch} />
  </Box>
)

function InkOptions({ hasSmoothing }: { hasSmoothing: boolean }) {
  const { color, width } = useEditorStore(useShallow(drawingInk))
  const smoothing = useEditorStore((state) => state.drawingSettings.smoothing)
  const setDrawingSettings = (patch: Partial<DrawingSettings>) => getState().setDrawingSettings(patch)
  return (
    <>
      <BarColor label="Ink" color={color} onChange={(stroke) => setDrawingSettings({ stroke })} />
      <CompactNumberField
        label="Thickness"
        widthPx={128}
        endAdornment="px"
        min={1}
        max={200}
        value={width}
        onChange={(strokeWidth) => setDrawingSettings({ strokeWidth })}
      />
      {hasSmoothing && (
        <CompactNumberField
          label="Smoothing"
          widthPx={136}
          endAdornment="%"
          min={0}
          max={100}
          value={smoothing * 100}
          onChange={(share) => setDrawingSettings({ smoothing: share / 100 })}
        />
      )}
    </>
  )
}

/** Until somebody chose one, each tool has a colour of its own. */
function PaintColor({ label, usual }: { label: string; usual: string }) {
  const color = useEditorStore((state) => (state.defaultForegroundColorUserSet ? state.defaultForegroundColor : usual))
  return <BarColor label={label} color={color} onChange={(next) => getState().setDefaultForegroundColor(next)} />
}

function ShapeOptions() {
  const isLined = useEditorStore((state) => state.defaultStrokeEnabled)
  const color = useEditorStore((state) => state.defaultStrokeColor)
  const width = useEditorStore((state) => state.defaultStrokeWidth)
  const line = (next: string) => {
    getState().setDefaultStrokeColor(next)
    getState().setDefaultStrokeEnabled(true)
  }
  return (
    <>
      <PaintColor label="Paint" usual={getLayerColor(createShapeLayer(0, 0, 'rect')) ?? '#ffffff'} />
      <BarColor
        label="Outline"
        showBorder
        color={isLined ? color : 'transparent'}
        onChange={line}
        onSetNone={() => getState().setDefaultStrokeEnabled(false)}
      />
      {isLined && (
        <CompactNumberField
          label="Thickness"
          widthPx={128}
          endAdornment="px"
          min={1}
          max={200}
          value={width}
          onChange={getState().setDefaultStrokeWidth}
        />
      )}
    </>
  )
}

function DrawingOptions() {
  const tool = useEditorStore((state) => state.activeTool)
  if (tool === 'shape') return <ShapeOptions />
  return tool === 'text' ? (
    <PaintColor label="Letters" usual="#ffffff" />
  ) : (
    <InkOptions hasSmoothing={tool === 'draw'} />
  )
}

export default {
  order: 20,
  isFor: ({ activeTool }) => ['draw', 'pen', 'shape', 'text'].includes(activeTool),
  Options: DrawingOptions,
} satisfies ToolOptions
