import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import { useState } from 'react'
import type { Layer } from '../../layers/layer.ts'
import { motionMessage } from '../../motion/editing/messages.ts'
import {
  overlapHint,
  overlapOf,
  toTransitionSpec,
  transitionParamDefs,
  transitionSpecOf,
  withOverlap,
  type TransitionSpec,
} from '../../motion/editing/transitions.ts'
import type { ResolvedTextBuild } from '../../motion/resolved.ts'
import type { TransitionRecord } from '../../motion/resolveTransition.ts'
import { findTransitionPreset, transitionPresetTable } from '../../motion/transitionPresets.ts'
import { QuietButton } from '../../ui/dialogs/buttons.tsx'
import { Caption, Hint } from '../../ui/fields/fieldLayout.tsx'
import { optionsOf, SelectField } from '../../ui/fields/SelectField.tsx'
import { Columns, EditorFooter, InheritanceNotice, type Binding } from './editorFrame.tsx'
import { tileLook } from './LooksGallery.tsx'
import { OverlapField } from './OverlapField.tsx'
import { TransitionPreview, TransitionThumbnail } from './preview/TransitionPreview.tsx'
import { TransitionTimingFields } from './TransitionTimingFields.tsx'

export interface TransitionBinding extends Binding<TransitionRecord, TransitionSpec> {
  /** Of the slides that have a transition of their own. */
  slideOverrideCount?: number
  onClearSlideOverrides?: () => void
}
interface Props {
  binding: TransitionBinding
  /** Only slides have an overlap. */
  isSlideBand: boolean
  /** An overlay or a background changes, and the slide must not go dark with it. */
  keepsSlide: boolean
  previewLayers: readonly Layer[] | undefined
  outgoingBuild: ResolvedTextBuild | undefined
  onClose: () => void
}

const isPush = (preset: string) => preset.startsWith('push-')
const directions = optionsOf<string>({
  'push-left': 'Left',
  'push-right': 'Right',
  'push-up': 'Up',
  'push-down': 'Down',
})
/** One tile stands for all pushes. */
const families = [...transitionPresetTable.values()].filter(({ name }) => !isPush(name) || name === 'push-left')

interface TileProps {
  label: string
  /** What its thumbnail shows. */
  preset: string
  isSelected: boolean
  onClick: () => void
}
const TransitionTile = ({ label, preset, isSelected, onClick }: TileProps) => (
  <ButtonBase aria-pressed={isSelected} onClick={() => !isSelected && onClick()} sx={tileLook}>
    <TransitionThumbnail preset={preset} />
    {label}
  </ButtonBase>
)

interface TilesProps {
  current: string
  keepsSlide: boolean
  onPick: (preset: string) => void
}
function TransitionTiles({ current, keepsSlide, onPick }: TilesProps) {
  const offered = families.filter(({ name, isThroughBlack }) => !isThroughBlack || !keepsSlide || name === current)
  return (
    <Box
      role="group"
      aria-label="Transitions"
      sx={{ display: 'grid', gridTemplateColumns: 'repeat(3, minmax(0, 1fr))', gap: 0.5 }}
    >
      {offered.map(({ name, label }) => {
        const isCurrent = name === current || (isPush(name) && isPush(current))
        return (
          <TransitionTile
            key={name}
            label={isPush(name) ? 'Push' : label}
            preset={isCurrent ? current : name}
            isSelected={isCurrent}
            onClick={() => onPick(name)}
          />
        )
      })}
    </Box>
  )
}

/** Works on a copy of a transition, and writes nothing before "Apply". */
export function TransitionPicker(props: Props) {
  const { binding, isSlideBand, keepsSlide, previewLayers, outgoingBuild, onClose } = props
  const { value, canClear, inheritFrom, onCommit, slideOverrideCount = 0, onClearSlideOverrides } = binding
  const [start] = useState(() => toTransitionSpec(value ?? { type: 'dissolve' }))
  const [type, setType] = useState(start.type)
  const [params, setParams] = useState<Record<string, unknown>>({ ...start.params, durationMs: start.durationMs })
  const spec = transitionSpecOf(type, params)
  const { name: preset } = findTransitionPreset(type)
  const overlapMs = overlapOf(params)
  const controls = transitionParamDefs(preset)
  const isOverridden = slideOverrideCount > 0 && onClearSlideOverrides
  const pick = (next: string) => {
    setType(next)
    setParams(withOverlap({}, overlapMs))
  }
  const clearOverrides = () => {
    onClearSlideOverrides?.()
    onClose()
  }
  return (
    <>
      <Columns
        leftPx={336}
        left={<TransitionPreview preset={preset} durationMs={spec.durationMs} easing={params['easing']} />}
      >
        {canClear && !value && <InheritanceNotice note={inheritFrom} />}
        {isOverridden && <Hint isWarning>{motionMessage('overrides', { count: slideOverrideCount })}</Hint>}
        <TransitionTiles current={preset} keepsSlide={keepsSlide} onPick={pick} />
        {isPush(preset) && <SelectField label="Direction" value={preset} options={directions} onChange={setType} />}
        {controls.length > 0 && <Caption>Timing</Caption>}
        <TransitionTimingFields
          controls={controls}
          values={params}
          onChange={(key, next) => setParams({ ...params, [key]: next })}
        />
        {isSlideBand && (
          <OverlapField
            valueMs={overlapMs}
            hint={overlapMs === undefined ? undefined : overlapHint({ preset, layers: previewLayers, outgoingBuild })}
            onChange={(next) => setParams(withOverlap(params, next))}
          />
        )}
      </Columns>
      <EditorFooter {...{ binding, onClose }} onApply={() => onCommit(spec)} onUseDefault={() => onCommit(undefined)}>
        {isOverridden && (
          <QuietButton
            title="Remove the transition pinned on each individual slide, so this scope is what plays"
            onClick={clearOverrides}
          >
            Clear slide transitions
          </QuietButton>
        )}
      </EditorFooter>
    </>
  )
}
