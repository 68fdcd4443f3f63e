import Add from '@mui/icons-material/Add'
import Waves from '@mui/icons-material/Waves'
import Button from '@mui/material/Button'
import { useState } from 'react'
import type { Layer } from '../../../layers/layer.ts'
import { ambientMotionPresetTable, type LayerMotion } from '../../../motion/ambientMotion.ts'
import {
  defaultMotionFor,
  motionPresetsFor,
  motionRanges,
  newMotionSeed,
  normalizeMotion,
} from '../../../motion/editing/throughout.ts'
import { Caption, FieldRow, Hint } from '../../../ui/fields/fieldLayout.tsx'
import { PercentSlider } from '../../../ui/fields/LabeledSlider.tsx'
import { RowCard } from '../../../ui/fields/RowCard.tsx'
import { SelectField } from '../../../ui/fields/SelectField.tsx'

export interface ThroughoutProps {
  motion: LayerMotion | undefined
  layerType: Layer['type']
  onChange: (motion: LayerMotion | undefined, commit: boolean) => void
  onCommit: () => void
}

function MotionControls({ motion, layerType, onChange, onCommit }: ThroughoutProps & { motion: LayerMotion }) {
  const write = (patch: Partial<LayerMotion>, commit: boolean) =>
    onChange(normalizeMotion({ ...motion, ...patch }), commit)
  const presets = motionPresetsFor(layerType).map(({ name, label }) => [name, label] as const)
  const slider = (key: keyof typeof motionRanges, label: string) => (
    <PercentSlider
      {...{ label, onCommit }}
      min={motionRanges[key].min * 100}
      max={motionRanges[key].max * 100}
      step={5}
      defaultValue={motionRanges[key].default}
      value={motion[key] ?? motionRanges[key].default}
      onChange={(share) => write({ [key]: share }, false)}
    />
  )
  return (
    <>
      <Hint>{`Runs the whole time the ${layerType === 'text' ? 'text' : 'layer'} is up, including while it arrives and leaves.`}</Hint>
      <SelectField
        label="Motion"
        value={motion.preset}
        options={[['none', 'None'], ...presets]}
        onChange={(preset) => (preset === 'none' ? onChange(undefined, true) : write({ preset }, true))}
      />
      {ambientMotionPresetTable.has(motion.preset) ? (
        <>
          {slider('speed', 'Speed')}
          {slider('intensity', 'Intensity')}
          <FieldRow label="Variation">
            <Button size="small" onClick={() => write({ seed: newMotionSeed() }, true)}>
              Shuffle
            </Button>
          </FieldRow>
        </>
      ) : (
        <Hint>{`“${motion.preset}” isn’t a motion this version knows — it stays on the layer and plays as a still here.`}</Hint>
      )}
    </>
  )
}

/** What a layer does for as long as it is up. */
export function ThroughoutRow(props: ThroughoutProps) {
  const { motion, layerType, onChange } = props
  const [isExpanded, setIsExpanded] = useState(false)
  const [speedBefore, setSpeedBefore] = useState<number | undefined>()
  const isParked = motion?.speed === 0
  const add = () => {
    onChange(defaultMotionFor(layerType), true)
    setIsExpanded(true)
  }
  const togglePark = () => {
    if (!isParked) setSpeedBefore(motion!.speed)
    onChange(normalizeMotion({ ...motion!, speed: isParked ? speedBefore : 0 }), true)
  }
  return (
    <>
      <Caption>Throughout</Caption>
      {motion ? (
        <RowCard
          label={ambientMotionPresetTable.get(motion.preset)?.label ?? motion.preset}
          menuLabel="Throughout"
          summary={isParked ? 'parked' : undefined}
          icon={<Waves />}
          isVisible={!isParked}
          onToggleVisibility={togglePark}
          isExpanded={isExpanded}
          onToggleExpanded={() => setIsExpanded(!isExpanded)}
          onDelete={() => onChange(undefined, true)}
        >
          <MotionControls {...props} motion={motion} />
        </RowCard>
      ) : (
        <Button size="small" color="inherit" startIcon={<Add />} onClick={add} sx={{ justifySelf: 'start' }}>
          Add motion
        </Button>
      )}
    </>
  )
}
