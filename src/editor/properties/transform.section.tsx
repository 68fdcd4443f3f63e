import Flip from '@mui/icons-material/Flip'
import LockOpen from '@mui/icons-material/LockOpenOutlined'
import Lock from '@mui/icons-material/LockOutlined'
import RotateLeft from '@mui/icons-material/RotateLeft'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { Layer } from '../../layers/layer.ts'
import { AngleKnob, wrapDegrees } from '../../ui/fields/AngleKnob.tsx'
import { IconToggle } from '../../ui/fields/IconToggle.tsx'
import { NumberField } from '../../ui/fields/NumberField.tsx'
import type { PropertySection, SectionProps } from './section.ts'
import { Pair } from './SectionFrame.tsx'
import { groupBox, placeGroup, quarterTurnBack, sizeAfresh, sizedPatch, type Box as Place } from './transformEdits.ts'

const { getState } = useEditorStore
const ratioOf = ({ width, height }: Layer) => width / (height || 1)

function PlaceAndSize({ layer, onChange, pushHistory }: SectionProps) {
  const isGroup = layer.type === 'group'
  const place: Place = isGroup ? groupBox(layer) : layer
  const isLocked = Boolean(layer.aspectLocked)
  const write = (key: keyof Place) => (value: number) => {
    const isSize = key === 'width' || key === 'height'
    const enter = () => {
      if (isGroup) placeGroup(layer.id, { [key]: value })
      else onChange(isSize ? sizedPatch(layer, key, value, ratioOf(layer)) : { [key]: value })
    }
    if (isSize && (isGroup || layer.type === 'frame')) sizeAfresh(`${layer.id} ${key}`, enter)
    else enter()
  }
  const field = (key: keyof Place, label: string, min?: number) => (
    <NumberField label={label} value={place[key]} min={min} onChange={write(key)} onCommit={pushHistory} />
  )
  const toggleLock = () => {
    onChange({ aspectLocked: !isLocked })
    pushHistory()
  }
  return (
    <>
      <Pair>
        {field('x', 'X')}
        {field('y', 'Y')}
      </Pair>
      <Box sx={{ display: 'grid', gridTemplateColumns: `1fr 1fr${isGroup ? '' : ' auto'}`, gap: 1 }}>
        {field('width', 'Width', 1)}
        {field('height', 'Height', 1)}
        {!isGroup && (
          <IconToggle
            name={isLocked ? 'Unlock aspect ratio' : 'Lock aspect ratio'}
            isOn={isLocked}
            onClick={toggleLock}
          >
            {isLocked ? <Lock /> : <LockOpen />}
          </IconToggle>
        )}
      </Box>
    </>
  )
}

function TurnAndSkew({ layer, onChange, pushHistory }: SectionProps) {
  const turn = (rotation: number) => onChange({ rotation })
  const skew = (key: 'skewX' | 'skewY', label: string) => (
    <NumberField
      label={label}
      endAdornment="°"
      value={layer[key] ?? 0}
      onChange={(value) => onChange({ [key]: value })}
      onCommit={pushHistory}
    />
  )
  const turnBack = () => {
    turn(quarterTurnBack(layer.rotation))
    pushHistory()
  }
  return (
    <>
      <Box sx={{ display: 'grid', gridTemplateColumns: '1fr auto', gap: 1 }}>
        <AngleKnob
          label="Rotation"
          value={wrapDegrees(layer.rotation || 0)}
          onChange={turn}
          onChangeCommitted={() => pushHistory()}
        />
        <IconToggle name="Rotate 90° counter-clockwise" onClick={turnBack}>
          <RotateLeft />
        </IconToggle>
      </Box>
      <Pair>
        {skew('skewX', 'Skew X')}
        {skew('skewY', 'Skew Y')}
      </Pair>
    </>
  )
}

/** Stored files mirror a layer in two ways; one undoes the other. */
const isMirrored = (isFlipped = false, scale = 1) => isFlipped !== scale < 0

function Flips({ layer }: SectionProps) {
  const button = (direction: 'horizontal' | 'vertical', isOn: boolean, caption: string, title: string) => (
    <Button
      size="small"
      variant="outlined"
      color={isOn ? 'primary' : 'inherit'}
      aria-pressed={isOn}
      title={title}
      startIcon={<Flip sx={{ transform: direction === 'vertical' ? 'rotate(90deg)' : 'none' }} />}
      onClick={() => getState().flipLayers(direction, [layer.id])}
      sx={{ borderColor: isOn ? undefined : 'divider' }}
    >
      {caption}
    </Button>
  )
  return (
    <Pair>
      {button('horizontal', isMirrored(layer.flipX, layer.scaleX), 'Flip H', 'Flip Horizontal')}
      {button('vertical', isMirrored(layer.flipY, layer.scaleY), 'Flip V', 'Flip Vertical')}
    </Pair>
  )
}

/** Everything about where a layer stands and how it is turned. */
function TransformSection(props: SectionProps) {
  const { layer, onChange, pushHistory } = props
  const isGroup = layer.type === 'group'
  return (
    <>
      <PlaceAndSize {...props} />
      {layer.type === 'text' && (
        <Button
          fullWidth
          size="small"
          variant="outlined"
          color="inherit"
          onClick={() => getState().fitTextToContent([layer.id])}
          sx={{ borderColor: 'divider' }}
        >
          Fit to text
        </Button>
      )}
      {!isGroup && <TurnAndSkew {...props} />}
      {/* A group isn’t drawn as one: its members have opacities of their own. */}
      {!isGroup && (
        <NumberField
          label="Opacity"
          endAdornment="%"
          value={Math.round((layer.opacity ?? 1) * 100)}
          min={0}
          onChange={(value) => onChange({ opacity: Math.min(100, Math.max(0, value)) / 100 })}
          onCommit={pushHistory}
        />
      )}
      {!isGroup && <Flips {...props} />}
      {layer.distort !== undefined && (
        <Box sx={{ display: 'flex', alignItems: 'center', justifyContent: 'space-between', fontSize: 12 }}>
          Distorted
          <Button size="small" onClick={() => getState().resetLayerDistort()}>
            Reset
          </Button>
        </Box>
      )}
    </>
  )
}

export default {
  key: 'transform',
  title: 'Transform',
  order: 20,
  isOpenAtFirst: true,
  isFor: ({ type }) => type !== 'adjustment',
  Section: TransformSection,
} satisfies PropertySection
