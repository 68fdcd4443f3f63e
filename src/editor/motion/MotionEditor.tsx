import Box from '@mui/material/Box'
import { useState } from 'react'
import type { Layer } from '../../layers/layer.ts'
import { resolveBuild } from '../../motion/editing/buildParams.ts'
import type { OverlapLevel } from '../../motion/editing/transitions.ts'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { Hint } from '../../ui/fields/fieldLayout.tsx'
import { SegmentedControl, segmentsOf, type SegmentOption } from '../../ui/fields/SegmentedControl.tsx'
import { MotionBuildEditor, type BoxScope, type BuildBinding } from './MotionBuildEditor.tsx'
import { TransitionPicker, type TransitionBinding } from './TransitionPicker.tsx'

/** `alternateMode` is a record of the other kind that the person can switch to. */
type Edited =
  | ({ kind?: 'transition'; alternateMode?: BuildBinding | undefined } & TransitionBinding)
  | ({ kind: 'build'; alternateMode?: TransitionBinding | undefined } & BuildBinding)

export type MotionEditorProps = Edited & {
  /** After "Motion — ". */
  scopeLabel: string
  onClose: () => void
  /** For a caller with several bands; "slide" and "overlay" are known by these values. */
  bandSelector?: { options: readonly SegmentOption<string>[]; value: string; onChange: (band: string) => void }
  bandLabel?: 'Slides' | 'Overlays'
  /** Whose words the preview plays. */
  previewLayers?: readonly Layer[] | undefined
  boxScope?: BoxScope
  /** Where the editor of a build writes the overlap. */
  overlapLevels?: readonly OverlapLevel[] | undefined
}

const kinds = segmentsOf({ transition: 'Transition', build: 'Text animation' })
const paperSizes = { build: { width: 880, height: 760 }, transition: { width: 760, height: 540 } }

export default function MotionEditor(props: MotionEditorProps) {
  const { scopeLabel, onClose, bandSelector, bandLabel, previewLayers, boxScope, overlapLevels } = props
  const [build, transition] = props.kind === 'build' ? [props, props.alternateMode] : [props.alternateMode, props]
  const [chosen, setChosen] = useState(props.kind ?? 'transition')
  const showsBuild = build && (!transition || chosen === 'build')
  const isSlideBand = bandSelector ? bandSelector.value === 'slide' : bandLabel === 'Slides'
  const keepsSlide = bandSelector ? !isSlideBand : bandLabel === 'Overlays'
  const shared = { previewLayers, onClose }
  const switches = (props.alternateMode || bandSelector) && (
    <Box sx={{ display: 'flex', gap: 2, '& > *': { maxWidth: 360 } }}>
      {bandSelector && <SegmentedControl label="Band" {...bandSelector} />}
      {props.alternateMode && (
        <SegmentedControl label="What moves" options={kinds} value={chosen} onChange={setChosen} />
      )}
    </Box>
  )
  return (
    <DialogFrame
      isBare
      ignoresBackdrop
      maxWidth={false}
      title={`Motion — ${scopeLabel}`}
      beside={!bandSelector && bandLabel && <Hint>{`${bandLabel} band`}</Hint>}
      top={switches}
      onClose={onClose}
      paperSx={{ ...paperSizes[build ? 'build' : 'transition'], m: 1.5, maxHeight: 'calc(100% - 24px)' }}
    >
      {showsBuild ? (
        <MotionBuildEditor
          key={bandSelector?.value}
          binding={build}
          {...{ ...shared, scopeLabel, boxScope }}
          overlapLevels={isSlideBand ? overlapLevels : undefined}
        />
      ) : (
        <TransitionPicker
          key={bandSelector?.value}
          binding={transition!}
          {...{ ...shared, isSlideBand, keepsSlide }}
          outgoingBuild={build?.value ? resolveBuild(build.value) : undefined}
        />
      )}
    </DialogFrame>
  )
}
