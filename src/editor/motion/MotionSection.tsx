import OpenInFull from '@mui/icons-material/OpenInFull'
import { useState } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { Layer } from '../../layers/layer.ts'
import { jsonValuesEqual } from '../../model/equality.ts'
import type { LayerMotion } from '../../motion/ambientMotion.ts'
import { resolveBuild, toEditedBuild, toStoredBuild, type EditedBuild } from '../../motion/editing/buildParams.ts'
import { combineLook, resolveLook, type LookRef } from '../../motion/editing/looks.ts'
import { motionForTarget, motionOf } from '../../motion/editing/throughout.ts'
import { overlapHint, pickOverlapWriter } from '../../motion/editing/transitions.ts'
import type { TextBuildRecord } from '../../motion/resolveTextBuild.ts'
import { isTextLayer, type TextLayer } from '../../renderer/text/textLayout.ts'
import { Hint } from '../../ui/fields/fieldLayout.tsx'
import { IconToggle } from '../../ui/fields/IconToggle.tsx'
import type { SectionProps } from '../properties/section.ts'
import { changeTargets, targetsOf } from './chosenTargets.ts'
import { MotionBandEditor } from './MotionBandEditor.tsx'
import { MotionEditorPopover } from './MotionEditorPopover.tsx'
import { useLooks, useMotionDefaults } from './motionScopes.ts'
import { OverlapField } from './OverlapField.tsx'
import { buildsAsOneBlockByStyle } from './preview/previewModel.ts'
import { ThroughoutRow } from './rows/ThroughoutRow.tsx'
import { StyledUnitsHint } from './StyledUnitsHint.tsx'
import { SlideBuildTimeline } from './timeline/slideTimeline.tsx'

const { getState } = useEditorStore

const buildChange = (target: Layer, textBuild: TextBuildRecord | undefined) =>
  isTextLayer(target) ? { textBuild } : {}

function applyFromEditor(layer: Layer, textBuild: TextBuildRecord | undefined, motion: LayerMotion | undefined): void {
  const keepsMotions = jsonValuesEqual(motion, motionOf(layer))
  changeTargets(layer, (target) => ({
    ...buildChange(target, textBuild),
    ...(!keepsMotions && { motion: motionForTarget(target, layer, motion) }),
  }))
  getState().saveCurrentLayersToVariant()
  getState().pushHistory(true)
}

function TextBuild({ layer, pushHistory }: { layer: TextLayer; pushHistory: () => void }) {
  const { band, bandBuild, buildDefault, overlapLevels } = useMotionDefaults()
  const { allLooks } = useLooks()
  const [picked, setPicked] = useState<LookRef | undefined>()
  const [isEditorOpen, setIsEditorOpen] = useState(false)
  const isMixed = useEditorStore((state) =>
    targetsOf(state, layer).some(
      (target) => isTextLayer(target) && !jsonValuesEqual(target.textBuild, layer.textBuild),
    ),
  )
  const value = toEditedBuild(layer.textBuild)
  const write = (build: EditedBuild | undefined, commit: boolean) => {
    changeTargets(layer, (target) => buildChange(target, build && toStoredBuild(build)))
    if (commit) pushHistory()
  }
  const pick = (ref: LookRef | null) => {
    const look = ref && resolveLook(ref, allLooks)
    setPicked(ref ?? undefined)
    if (look !== undefined) write(look ? combineLook(look, value) : undefined, true)
  }
  const action = (
    <IconToggle name="Open the motion editor" onClick={() => setIsEditorOpen(true)}>
      <OpenInFull />
    </IconToggle>
  )
  return (
    <>
      {isMixed && <Hint isWarning>Mixed — an edit here sets every selected box.</Hint>}
      <MotionBandEditor
        {...{ value, layer, picked, action }}
        inherit={buildDefault}
        onPick={pick}
        onChange={write}
        onCommit={pushHistory}
      />
      {buildsAsOneBlockByStyle(layer) && resolveBuild(value ?? bandBuild).granularity !== 'block' && (
        <StyledUnitsHint layer={layer} />
      )}
      <MotionEditorPopover
        open={isEditorOpen}
        onClose={() => setIsEditorOpen(false)}
        kind="build"
        scopeLabel="This text box"
        canClear
        value={layer.textBuild}
        inheritFrom={buildDefault}
        overlapLevels={overlapLevels}
        bandLabel={band === 'overlay' ? 'Overlays' : 'Slides'}
        boxScope={{ layer, inherited: bandBuild, onApply: (build, motion) => applyFromEditor(layer, build, motion) }}
        onCommit={(build) => applyFromEditor(layer, build, motionOf(layer))}
      />
    </>
  )
}

function SlideOverlap() {
  const { band, overlapLevels } = useMotionDefaults()
  const writer = band === 'slide' ? pickOverlapWriter(overlapLevels) : undefined
  return (
    writer && (
      <OverlapField
        valueMs={writer.valueMs}
        writes={`${writer.writes} (not in ⌘Z)`}
        hint={writer.valueMs === undefined ? undefined : overlapHint({ preset: writer.spec.type })}
        onChange={(valueMs) => writer.commit(writer.specWith(valueMs))}
      />
    )
  )
}

/** How the chosen texts come and go, and what any layer does while it is up. */
export default function MotionSection({ layer, pushHistory }: SectionProps) {
  const isText = isTextLayer(layer)
  const writeMotion = (motion: LayerMotion | undefined, commit: boolean) => {
    changeTargets(layer, (target) => ({ motion: motionForTarget(target, layer, motion) }))
    if (commit) pushHistory()
  }
  return (
    <>
      {isText && <TextBuild layer={layer} pushHistory={pushHistory} />}
      <ThroughoutRow motion={motionOf(layer)} layerType={layer.type} onChange={writeMotion} onCommit={pushHistory} />
      {isText && <SlideOverlap />}
      {isText && <SlideBuildTimeline layerId={layer.id} />}
    </>
  )
}
