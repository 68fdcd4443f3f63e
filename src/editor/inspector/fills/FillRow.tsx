import Box from '@mui/material/Box'
import { fillOpacity, isPaintFill, type Fill } from '../../../fills/fill.ts'
import { ColorSwatch } from '../../../ui/colors/ColorSwatch.tsx'
import { gradientCss, resolveStops } from '../../../ui/colors/gradientStops.ts'
import { useFillSwatchContext } from '../../../ui/colors/useBoundColor.ts'
import { ResettableNumberField } from '../../../ui/fields/ResettableNumberField.tsx'
import { RowCard, type RowCardProps } from '../../../ui/fields/RowCard.tsx'
import { SelectField } from '../../../ui/fields/SelectField.tsx'
import { effectBlendModes, paintBlendModes } from './blendModes.ts'
import { effectAccent, kindOfFill } from './fillKinds.tsx'
import type { FillEditorProps } from './fillStack.ts'
import { FillTypeField, switchesType } from './FillTypeField.tsx'
import { MediaThumbnail } from './mediaOfFill.tsx'
import { TextScopeFields } from './paintEditors.tsx'

const tile = { width: 18, height: 18, flexShrink: 0, borderRadius: '3px' }

function FillIcon({ fill }: { fill: Fill }) {
  const context = useFillSwatchContext()
  const { type, gradient } = fill
  const { icon } = kindOfFill(fill)
  if (type === 'gradient' && gradient?.colorStops)
    return (
      <Box
        sx={tile}
        style={{ background: gradientCss({ ...gradient, colorStops: resolveStops(gradient.colorStops, context) }) }}
      />
    )
  const media = type === 'image' || type === 'video' ? fill[type as 'image' | 'video'] : undefined
  if (!media || media.source) return icon
  return (
    <MediaThumbnail media={media} isClip={type === 'video'} sx={tile}>
      {icon}
    </MediaThumbnail>
  )
}

const FillBlendModeSelect = ({ fill, onUpdate }: FillEditorProps) => (
  <SelectField
    label="Blend Mode"
    value={!fill.blendMode || fill.blendMode === 'source-over' ? 'normal' : fill.blendMode}
    options={isPaintFill(fill) ? paintBlendModes : effectBlendModes}
    onChange={(mode) => onUpdate({ blendMode: mode }, true)}
  />
)

function FillBody(props: FillEditorProps) {
  const { fill, layer, onUpdate, onCommit } = props
  const { Editor } = kindOfFill(fill)
  return (
    <>
      {switchesType(fill) && <FillTypeField {...props} />}
      <Editor {...props} />
      {layer?.type === 'text' && <TextScopeFields {...props} />}
      <ResettableNumberField
        label={isPaintFill(fill) ? 'Fill opacity' : 'Effect opacity'}
        shortLabel="Opacity"
        suffix="%"
        min={0}
        max={100}
        defaultValue={100}
        value={Math.round(fillOpacity(fill) * 100)}
        onChange={(percent) => onUpdate({ opacity: percent / 100 })}
        onChangeCommitted={onCommit}
      />
      <FillBlendModeSelect {...props} />
    </>
  )
}

type Card = Pick<
  RowCardProps,
  'isExpanded' | 'onToggleExpanded' | 'onToggleVisibility' | 'onDelete' | 'onDuplicate' | 'drag' | 'isFlat'
>

/** One paint or effect of a stack, in the panel and in the tree. */
export function FillRow({ card, ...props }: FillEditorProps & { card: Card }) {
  const { fill, onUpdate, onCommit } = props
  const { label, summaryOf } = kindOfFill(fill)
  const isPaint = isPaintFill(fill)
  const percent = Math.round(fillOpacity(fill) * 100)
  const swatch = fill.type === 'color' && (
    <ColorSwatch
      label="Fill"
      sizePx={18}
      color={fill.color ?? '#ffffff'}
      colorRef={fill.colorRef}
      onChange={(color, colorRef) => onUpdate({ color, colorRef })}
      onChangeComplete={onCommit}
      onSetNone={() => onUpdate({ visible: false }, true)}
    />
  )
  return (
    <RowCard
      {...card}
      marks={{ 'data-fill-row-id': fill.id }}
      label={label}
      menuLabel={isPaint ? 'Fill' : 'Effect'}
      summary={[summaryOf?.(fill), percent < 100 && `${percent}%`].filter(Boolean).join(' · ')}
      accent={isPaint ? undefined : effectAccent}
      lead={swatch && <Box sx={{ display: 'flex', mx: 0.25 }}>{swatch}</Box>}
      icon={!swatch && <FillIcon fill={fill} />}
      isVisible={!!fill.visible}
    >
      <FillBody {...props} />
    </RowCard>
  )
}
