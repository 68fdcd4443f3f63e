import AutoFixHighIcon from '@mui/icons-material/AutoFixHigh'
import Brush from '@mui/icons-material/BrushOutlined'
import Gradient from '@mui/icons-material/Gradient'
import HideSource from '@mui/icons-material/HideSource'
import Tonality from '@mui/icons-material/Tonality'
import Box from '@mui/material/Box'
import Divider from '@mui/material/Divider'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { Layer } from '../../../layers/layer.ts'
import { isPaintableMask } from '../../../layers/layerMasks.ts'
import { Hint } from '../../../ui/fields/fieldLayout.tsx'
import { IconToggle } from '../../../ui/fields/IconToggle.tsx'
import { SelectField } from '../../../ui/fields/SelectField.tsx'
import { BarButton, CompactNumberField } from '../../canvas/optionsBar/barParts.tsx'
import { brushSizes } from './maskKeys.ts'
import { PictureWorkNote } from '../../pictureTools/pictureWork.tsx'

const { getState } = useEditorStore

const tools = [
  ['mask-brush', 'Show (X)', Brush],
  ['mask-eraser', 'Hide (X)', HideSource],
  ['mask-gradient', 'Fade', Gradient],
  ['mask-wand', 'Wand', AutoFixHighIcon],
] as const
const hints: Record<string, string> = {
  'mask-wand': 'Click what you want to select — Shift adds, Option removes',
  'mask-gradient': 'Drag across the layer to fade it out — hold Shift to snap the angle',
}
const line = <Divider orientation="vertical" sx={{ height: 18 }} />

function BrushFields() {
  const { size, hardness, opacity } = useEditorStore((state) => state.maskBrushSettings)
  const percent = (key: 'hardness' | 'opacity', label: string, value: number, min: number) => (
    <CompactNumberField
      {...{ label, min }}
      clamps
      max={100}
      widthPx={118}
      endAdornment="%"
      value={Math.round(value * 100)}
      onChange={(typed) => getState().setMaskBrushSettings({ [key]: typed / 100 })}
    />
  )
  return (
    <>
      <CompactNumberField
        label="Brush size"
        shortLabel="Size"
        clamps
        min={brushSizes[0]}
        max={brushSizes.at(-1)}
        widthPx={76}
        value={size}
        onChange={(typed) => getState().setMaskBrushSettings({ size: typed })}
      />
      {percent('hardness', 'Hardness', hardness, 0)}
      {percent('opacity', 'Opacity', opacity, 1)}
    </>
  )
}

function WandMode() {
  const hides = useEditorStore((state) => state.maskBrushSettings.mode === 'hide')
  return (
    <BarButton title="Swap (X)" onClick={() => getState().setMaskBrushSettings({ mode: hides ? 'reveal' : 'hide' })}>
      {hides ? 'Hides it' : 'Shows it'}
    </BarButton>
  )
}

/** Which mask takes the paint: the one that was chosen, else the topmost that can. */
function PaintMaskPicker({ layer: { id: layerId, name, masks = [] } }: { layer: Layer }) {
  const activeId = useEditorStore(({ maskEditingStateV2: editing }) =>
    editing.layerId === layerId ? editing.activeMaskId : null,
  )
  const paintable = masks.filter((mask) => mask.visible && isPaintableMask(mask))
  const target = paintable.find(({ id }) => id === activeId) ?? paintable.at(-1)
  const refused = masks.filter((mask) => !paintable.includes(mask)).map(({ id }) => id)
  const options = masks.map(
    (mask) => [mask.id, refused.includes(mask.id) ? `${mask.name} (can't paint)` : mask.name] as const,
  )
  return (
    <>
      <Box
        sx={{
          maxWidth: 140,
          px: 0.75,
          overflow: 'hidden',
          textOverflow: 'ellipsis',
          whiteSpace: 'nowrap',
          fontSize: 'var(--font-size-sm)',
        }}
      >{`Painting: ${name || 'layer'}`}</Box>
      {!masks.length && <Hint>No mask yet — painting will add one</Hint>}
      {masks.length > 0 && (
        <Box sx={{ width: 124 }}>
          <SelectField
            label="Mask that is painted"
            showsLabel={false}
            {...(!target && { placeholder: 'A new mask' })}
            {...{ options, refused }}
            value={target?.id ?? ''}
            onChange={(maskId) => getState().enterMaskEditModeV2(layerId, maskId)}
          />
        </Box>
      )}
      {target && <BarButton onClick={() => getState().clearPaintMask(layerId, target.id)}>Clear paint</BarButton>}
    </>
  )
}

/** Above the canvas while a tool paints masks. */
export default function MaskPaintBar() {
  const activeTool = useEditorStore((state) => state.activeTool)
  const showsOverlay = useEditorStore((state) => state.maskEditingStateV2.viewMode === 'overlay')
  const layer = useEditorStore(({ layers, selectedLayerIds }) => layers.find(({ id }) => id === selectedLayerIds[0]))
  return (
    <>
      {tools.map(([tool, name, Icon]) => (
        <IconToggle key={tool} name={name} isOn={tool === activeTool} onClick={() => getState().setActiveTool(tool)}>
          <Icon />
        </IconToggle>
      ))}
      {line}
      {activeTool === 'mask-wand' && <WandMode />}
      <PictureWorkNote />
      {hints[activeTool] ? (
        <Hint>{hints[activeTool]}</Hint>
      ) : (
        <>
          <BrushFields />
          <IconToggle
            name={showsOverlay ? 'Hide mask overlay' : 'Show mask overlay (rubylith)'}
            isOn={showsOverlay}
            onClick={() => getState().setMaskViewModeV2(showsOverlay ? 'normal' : 'overlay')}
          >
            <Tonality />
          </IconToggle>
        </>
      )}
      {line}
      {layer ? <PaintMaskPicker layer={layer} /> : <Hint>Select a layer to mask</Hint>}
    </>
  )
}
