import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import { useEffect, useRef } from 'react'
import { createFill } from '../../../fills/createFill.ts'
import type { Fill, GradientFill, ImageFill } from '../../../fills/fill.ts'
import type { SwatchKind } from '../../../fills/swatchRef.ts'
import { readShapeFills, readVectorFills, writeShapeFills, writeVectorFills } from '../../../layers/fillMirrors.ts'
import type { Layer } from '../../../layers/layer.ts'
import { ColorRow } from '../../../ui/colors/ColorRow.tsx'
import { GradientPicker } from '../../../ui/colors/GradientPicker.tsx'
import { Disclosure, stackLook } from '../../../ui/fields/fieldLayout.tsx'
import { PercentSlider } from '../../../ui/fields/LabeledSlider.tsx'
import { SegmentedControl, segmentsOf } from '../../../ui/fields/SegmentedControl.tsx'
import { FillStackRows } from '../../inspector/fills/FillStackPanel.tsx'
import { pickMedia } from '../../properties/pickMedia.ts'
import type { PartProps } from './styleEditors.tsx'

type Mode = 'none' | 'color' | 'gradient' | 'image'
const modeLabels = { color: 'Color', gradient: 'Gradient', image: 'Image' }
const fits = segmentsOf({ cover: 'Cover', contain: 'Contain', fill: 'Fill' })
const defaultGradient: GradientFill = {
  enabled: true,
  type: 'linear',
  angle: 0,
  colorStops: ['#ffffff', '#000000'].map((color, offset) => ({ offset, color, opacity: 1 })),
}

interface PanelProps {
  layer: Layer
  onChange: (patch: Partial<Layer>) => void
  pushHistory?: () => void
}
interface EditorProps {
  title: string
  fills: Fill[]
  usualColor: string
  allowsNone?: boolean
  onChange: (fills: Fill[]) => void
  onCommit?: (() => void) | undefined
}

function ImageControls({ image, onChange }: { image: ImageFill | undefined; onChange: (image: ImageFill) => void }) {
  const choose = async () => {
    const { src, assetHash } = (await pickMedia('image')) ?? {}
    if (src) onChange({ src, fit: image?.fit ?? 'cover', ...(assetHash && { assetHash }) })
  }
  return (
    <>
      {image?.src && (
        <Box
          component="img"
          src={image.src}
          alt="Fill preview"
          sx={{ height: 60, width: '100%', objectFit: 'cover', borderRadius: 1 }}
        />
      )}
      <Button variant="outlined" onClick={() => void choose()}>
        Choose Media
      </Button>
      {image?.src && (
        <SegmentedControl
          label="Fit"
          value={(image.fit ?? 'cover') as 'cover'}
          options={fits}
          onChange={(fit) => onChange({ ...image, fit })}
        />
      )}
    </>
  )
}

/** The simple form of a stack: its topmost paint. It is that very fill which an edit changes. */
function ShownFillEditor({ title, fills, usualColor, allowsNone, onChange, onCommit = () => {} }: EditorProps) {
  const at = fills.findLastIndex(
    ({ type, visible, scope = 'glyph' }) => type in modeLabels && visible !== false && scope === 'glyph',
  )
  const fill = fills[at]
  const mode = (fill?.type ?? (allowsNone ? 'none' : 'color')) as Mode
  const write = (patch: Partial<Fill>) =>
    onChange(fill ? fills.with(at, { ...fill, ...patch }) : [...fills, createFill(patch.type ?? 'color', patch)])
  const choose = (type: Mode) => {
    if (type === 'none') onChange([])
    else
      write({
        type,
        ...(type === 'color' && { color: fill?.color ?? usualColor }),
        ...(type === 'gradient' && { gradient: fill?.gradient ?? defaultGradient }),
      })
    onCommit()
  }
  return (
    <Disclosure title={title} isOpenAtFirst>
      <Box sx={stackLook}>
        <SegmentedControl
          label={title}
          value={mode}
          options={segmentsOf<Mode>({ ...(allowsNone && { none: 'None' }), ...modeLabels } as Record<Mode, string>)}
          onChange={choose}
        />
        {mode === 'color' && (
          <ColorRow
            label="Color"
            color={fill?.color ?? usualColor}
            colorRef={fill?.colorRef}
            onChange={(color, colorRef) => write({ color, colorRef: colorRef! })}
            onChangeComplete={onCommit}
          />
        )}
        {mode === 'gradient' && (
          <GradientPicker
            value={fill?.gradient}
            onChange={(gradient) => write({ gradient: { ...gradient, enabled: true } })}
            onCommit={onCommit}
          />
        )}
        {mode === 'image' && <ImageControls image={fill?.image} onChange={(image) => (write({ image }), onCommit())} />}
        {fill && (
          <PercentSlider
            label="Opacity"
            value={fill.opacity ?? 1}
            onChange={(opacity) => write({ opacity })}
            onCommit={onCommit}
          />
        )}
      </Box>
    </Disclosure>
  )
}

/** The inspector's rows, over a list that is no layer's yet. */
export function FillStackEditor({
  layer,
  fills,
  onChange,
  onCommit = () => {},
}: Pick<EditorProps, 'fills' | 'onChange' | 'onCommit'> & { layer: Layer }) {
  const newest = useRef(fills)
  useEffect(() => void (newest.current = fills), [fills])
  const stack = {
    read: () => newest.current,
    write: (next: Fill[]) => next.length > 0 && onChange((newest.current = next)),
    commit: onCommit,
  }
  return <FillStackRows {...{ layer, fills, stack }} />
}

export const ShapeFillPanel = ({ layer, onChange, pushHistory }: PanelProps) => (
  <ShownFillEditor
    title="Shape Fill"
    usualColor="#cccccc"
    fills={readShapeFills(layer)}
    onChange={(fills) => onChange({ shape: writeShapeFills(layer, fills) })}
    onCommit={pushHistory}
  />
)
export const VectorFillPanel = ({ layer, onChange, pushHistory }: PanelProps) => (
  <ShownFillEditor
    title="Vector Fill"
    usualColor="#cccccc"
    allowsNone
    fills={readVectorFills(layer)}
    onChange={(fills) => onChange({ vector: writeVectorFills(layer, fills) })}
    onCommit={pushHistory}
  />
)
export const TextFillPanel = ({
  layer,
  onTextChange,
  pushHistory,
}: Omit<PanelProps, 'onChange'> & { onTextChange: (text: { fills: Fill[] }) => void }) => (
  <>
    <ShownFillEditor
      title="Text Fill"
      usualColor="#ffffff"
      fills={layer.text?.fills ?? []}
      onChange={(fills) => onTextChange({ fills })}
      onCommit={pushHistory}
    />
    <Disclosure title="Fill Layers">
      <FillStackEditor
        layer={{ ...layer, type: 'text' }}
        fills={layer.text?.fills ?? []}
        onChange={(fills) => onTextChange({ fills })}
        onCommit={pushHistory}
      />
    </Disclosure>
  </>
)

/** The panel of the style's kind of layer, on a layer that stands in for one. */
export function StyleFillsEditor({ kind, value: fills, onChange }: PartProps<Fill[]> & { kind: SwatchKind }) {
  const proxy = {
    id: 'editor-proxy',
    x: 0,
    y: 0,
    width: 100,
    height: 100,
    shape: { type: 'rectangle', fills },
    vector: { pathData: '', fills },
    text: { fills },
  } as Layer
  if (kind === 'text-style') return <TextFillPanel layer={proxy} onTextChange={(text) => onChange(text.fills)} />
  const Panel = kind === 'vector-style' ? VectorFillPanel : ShapeFillPanel
  return <Panel layer={proxy} onChange={({ shape, vector }) => onChange((shape ?? vector)!.fills!)} />
}
