import Brush from '@mui/icons-material/BrushOutlined'
import Gradient from '@mui/icons-material/Gradient'
import ImageOutlined from '@mui/icons-material/ImageOutlined'
import InterestsOutlined from '@mui/icons-material/InterestsOutlined'
import WaterDropOutlined from '@mui/icons-material/WaterDropOutlined'
import type { ReactNode } from 'react'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { Layer } from '../../../layers/layer.ts'
import { inkTypeSizeOf, isPaintableMask } from '../../../layers/layerMasks.ts'
import type { LayerMask } from '../../../layers/mask.ts'
import { Hint, Pair } from '../../../ui/fields/fieldLayout.tsx'
import { LabeledSlider, PercentSlider } from '../../../ui/fields/LabeledSlider.tsx'
import { RowCard, type RowCardProps } from '../../../ui/fields/RowCard.tsx'
import { SelectField } from '../../../ui/fields/SelectField.tsx'
import { InspectorCheckbox } from '../../../ui/fields/InspectorCheckbox.tsx'
import { currentLayer, patched } from '../../properties/effects/editedLayer.ts'
import { blendModeLabel } from '../fills/blendModes.ts'
import { InkBleedSettings } from './InkBleedSettings.tsx'
import { paintTools } from './maskKeys.ts'
import { GradientMaskSection, MaskButton, MaskImageSection, MaskToneSection } from './maskSections.tsx'

const { getState } = useEditorStore
const onCommit = () => getState().pushHistory()

export const maskIcons: Record<LayerMask['type'], ReactNode> = {
  brush: <Brush />,
  gradient: <Gradient />,
  texture: <ImageOutlined />,
  'ai-removal': <ImageOutlined />,
  shape: <InterestsOutlined />,
  'ink-bleed': <WaterDropOutlined />,
}
const blendModes = [
  'multiply',
  'normal',
  'add',
  'screen',
  'darken',
  'lighten',
  'overlay',
  'difference',
  'exclusion',
].map((mode) => [mode, blendModeLabel(mode)] as const)

export function beginPainting(layerId: string, maskId: string): void {
  getState().enterMaskEditModeV2(layerId, maskId)
  getState().setActiveTool(paintTools[getState().maskBrushSettings.mode])
}

interface Props {
  layer: Layer
  mask: LayerMask
}
const writerOf =
  ({ layer, mask }: Props) =>
  (changes: Partial<LayerMask>, commit = false) =>
    getState().updateMaskV2(layer.id, mask.id, changes, { history: commit })

function MaskSource(props: Props) {
  const { layer, mask } = props
  const { type, gradientSource, textureSource = {}, inkBleedSource = {}, shapeSource } = mask
  const outline = useEditorStore(({ layers }) => layers.find(({ id }) => id === shapeSource?.layerId)?.name)
  const inSource =
    (key: 'gradientSource' | 'textureSource' | 'inkBleedSource') => (patch: object, commit?: boolean) => {
      const now = currentLayer(layer).masks?.find(({ id }) => id === mask.id)
      writerOf(props)({ [key]: patched(now?.[key], { ...patch }) }, commit)
    }
  const shared = { layer, maskId: mask.id, onCommit }
  if (type === 'ink-bleed')
    return (
      <InkBleedSettings
        source={inkBleedSource}
        typeSize={inkTypeSizeOf(layer)}
        onChange={inSource('inkBleedSource')}
        onCommit={onCommit}
      />
    )
  if (type === 'gradient')
    return (
      gradientSource && (
        <GradientMaskSection {...shared} source={gradientSource} onChange={inSource('gradientSource')} />
      )
    )
  if (type === 'shape')
    return (
      shapeSource && (
        <Hint>{outline ? `Shows what lies inside “${outline}”.` : 'The layer that gave its outline is gone.'}</Hint>
      )
    )
  return (
    type !== 'brush' && <MaskImageSection {...shared} source={textureSource} onChange={inSource('textureSource')} />
  )
}

function MaskSettings(props: Props) {
  const { layer, mask } = props
  const write = writerOf(props)
  const pixels = { max: 100, unit: 'px', defaultValue: 0, onCommit }
  return (
    <>
      {isPaintableMask(mask) && (
        <Pair>
          <MaskButton disabled={!mask.visible} onClick={() => beginPainting(layer.id, mask.id)}>
            Paint
          </MaskButton>
          <MaskButton
            disabled={!mask.brushSource?.strokes.length}
            onClick={() => getState().clearPaintMask(layer.id, mask.id)}
          >
            Clear paint
          </MaskButton>
        </Pair>
      )}
      <InspectorCheckbox label="Invert" checked={!!mask.invert} onChange={(invert) => write({ invert }, true)} />
      <LabeledSlider
        {...pixels}
        label="Feather"
        min={0}
        value={mask.feather ?? 0}
        onChange={(feather) => write({ feather })}
      />
      <LabeledSlider
        {...pixels}
        label="Expand"
        min={-100}
        value={mask.expand ?? 0}
        onChange={(expand) => write({ expand })}
      />
      <PercentSlider
        label="Strength"
        value={mask.opacity ?? 1}
        defaultValue={1}
        onChange={(opacity) => write({ opacity })}
        onCommit={onCommit}
      />
      <SelectField
        label="Combine"
        value={mask.blendMode ?? 'multiply'}
        options={blendModes}
        onChange={(blendMode) => write({ blendMode }, true)}
      />
      <MaskToneSection tone={mask.tone} onChange={(tone) => write({ tone })} onCommit={onCommit} />
    </>
  )
}

export function MaskRow({
  card,
  ...props
}: Props & { card: Pick<RowCardProps, 'isExpanded' | 'onToggleExpanded' | 'drag'> }) {
  const { layer, mask } = props
  return (
    <RowCard
      {...card}
      label={mask.name || mask.type}
      menuLabel="Mask"
      icon={maskIcons[mask.type]}
      summary={mask.invert ? 'inverted' : undefined}
      isVisible={mask.visible}
      onToggleVisibility={() => getState().toggleMaskVisibleV2(layer.id, mask.id)}
      onDuplicate={() => getState().duplicateMaskV2(layer.id, mask.id)}
      onCopy={() => getState().copyMaskV2(layer.id, mask.id)}
      onDelete={() => getState().deleteMaskV2(layer.id, mask.id)}
    >
      <MaskSource {...props} />
      {/* Ink bleed is a filter: it has no picture that could be turned or softened. */}
      {mask.type !== 'ink-bleed' && <MaskSettings {...props} />}
    </RowCard>
  )
}
