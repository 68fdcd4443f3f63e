import Flip from '@mui/icons-material/Flip'
import LockOpen from '@mui/icons-material/LockOpenOutlined'
import Lock from '@mui/icons-material/LockOutlined'
import RotateLeft from '@mui/icons-material/RotateLeft'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import { useState } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { Layer } from '../../layers/layer.ts'
import { AngleKnob, wrapDegrees } from '../inspector/AngleKnob.tsx'
import { IconToggle } from '../inspector/IconToggle.tsx'
import { NumberField } from '../inspector/NumberField.tsx'
import type { PropertySection, SectionProps } from './section.ts'
import { Pair } from './SectionFrame.tsx'
import { groupBox, placeGroup, quarterTurnBack, sizedPatch, type Box as Place } from './transformEdits.ts'

const { getState } = useEditorStore
const ratioOf = ({ width, height }: Layer) => width / (height || 1)

function PlaceAndSize({ layer, onChange, pushHistory }: SectionProps) {
  const [ratio, setRatio] = useState(() => ratioOf(layer))
  const isGroup = layer.type === 'group'
  const place: Place = isGroup ? groupBox(layer) : layer
  const isLocked = Boolean(layer.aspectLocked)
  const write = (key: keyof Place) => (value: number) => {
    if (isGroup) return placeGroup(layer.id, { [key]: value })
    onChange(key === 'width' || key === 'height' ? sizedPatch(layer, key, value, ratio) : { [key]: value })
  }
  const field = (key: keyof Place, label: string, min?: number) => (
    <NumberField label={label} value={place[key]} min={min} onChange={write(key)} onCommit={pushHistory} />
  )
  const toggleLock = () => {
    if (!isLocked) setRatio(ratioOf(layer))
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

const isFlipped = (scale: number | undefined) => (scale ?? 1) < 0

function Flips({ layer, onChange, pushHistory }: SectionProps) {
  const flip = (key: 'scaleX' | 'scaleY') => () => {
    onChange({ [key]: -(layer[key] ?? 1) })
    pushHistory()
  }
  const button = (key: 'scaleX' | 'scaleY', caption: string, title: string) => (
    <Button
      size="small"
      variant="outlined"
      color={isFlipped(layer[key]) ? 'primary' : 'inherit'}
      aria-pressed={isFlipped(layer[key])}
      title={title}
      startIcon={<Flip sx={{ transform: key === 'scaleY' ? 'rotate(90deg)' : 'none' }} />}
      onClick={flip(key)}
      sx={{ borderColor: isFlipped(layer[key]) ? undefined : 'divider' }}
    >
      {caption}
    </Button>
  )
  return (
    <Pair>
      {button('scaleX', 'Flip H', 'Flip Horizontal')}
      {button('scaleY', 'Flip V', 'Flip Vertical')}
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
      <NumberField
        label="Opacity"
        endAdornment="%"
        value={Math.round((layer.opacity ?? 1) * 100)}
        min={0}
        onChange={(value) => onChange({ opacity: Math.min(100, Math.max(0, value)) / 100 })}
        onCommit={pushHistory}
      />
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
  isFor: () => true,
  Section: TransformSection,
} satisfies PropertySection
