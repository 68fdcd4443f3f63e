import { useMemo, useState } from 'react'
import type { Layer } from '../../layers/layer.ts'
import type { TextBuildSpec } from '../../model/records.ts'
import type { LayerMotion } from '../../motion/ambientMotion.ts'
import { resolveBuild, toEditedBuild, toStoredBuild } from '../../motion/editing/buildParams.ts'
import { combineLook, currentLookOf, resolveLook, type LookRef } from '../../motion/editing/looks.ts'
import { motionOf } from '../../motion/editing/throughout.ts'
import { pickOverlapWriter, type OverlapLevel } from '../../motion/editing/transitions.ts'
import type { TextBuildRecord } from '../../motion/resolveTextBuild.ts'
import type { TextLayer } from '../../renderer/text/textLayout.ts'
import { Columns, EditorFooter, InheritanceNotice, type Binding } from './editorFrame.tsx'
import { LooksGallery } from './LooksGallery.tsx'
import { MotionBandEditor } from './MotionBandEditor.tsx'
import { useLooks } from './motionScopes.ts'
import { OverlapField } from './OverlapField.tsx'
import { MotionBuildPreview } from './preview/MotionBuildPreview.tsx'
import { MotionPreviewSourcePicker, useMotionPreviewSource } from './preview/previewSource.tsx'
import { ThroughoutRow } from './rows/ThroughoutRow.tsx'
import { useTimelineDock } from './timeline/slideTimeline.tsx'

export type BuildBinding = Binding<TextBuildRecord, TextBuildSpec>
/** For a text box of the slide that is being edited. */
export interface BoxScope {
  layer: TextLayer
  /** What it plays without a build of its own. */
  inherited: TextBuildRecord | undefined
  onApply: (build: TextBuildSpec | undefined, motion: LayerMotion | undefined) => void
}
interface Props {
  binding: BuildBinding
  scopeLabel: string
  previewLayers: readonly Layer[] | undefined
  boxScope: BoxScope | undefined
  overlapLevels: readonly OverlapLevel[] | undefined
  onClose: () => void
}

/** In a working copy a gesture has no end that matters. */
const noStep = () => {}

function usePendingOverlap(levels: readonly OverlapLevel[] | undefined) {
  const [pending, setPending] = useState<{ valueMs: number | undefined } | null>(null)
  const writer = pickOverlapWriter(levels)
  return {
    field: writer && (
      <OverlapField
        valueMs={(pending ?? writer).valueMs}
        writes={`${writer.writes} on Apply`}
        onChange={(valueMs) => setPending({ valueMs })}
      />
    ),
    apply: () => pending && writer?.commit(writer.specWith(pending.valueMs)),
  }
}

/** Works on a copy of a build, and writes nothing before "Apply". */
export function MotionBuildEditor({ binding, scopeLabel, previewLayers, boxScope, overlapLevels, onClose }: Props) {
  const { canClear, inheritFrom } = binding
  const [build, setBuild] = useState(() => toEditedBuild(binding.value))
  const [motion, setMotion] = useState(() => boxScope && motionOf(boxScope.layer))
  const [hovered, setHovered] = useState<LookRef | undefined>()
  const [picked, setPicked] = useState<LookRef | undefined>()
  const looks = useLooks()
  const source = useMotionPreviewSource(boxScope ? [boxScope.layer] : previewLayers)
  const overlap = usePendingOverlap(overlapLevels)
  const dock = useTimelineDock(boxScope && { layerId: boxScope.layer.id, build, setBuild })
  const inherited = boxScope?.inherited
  const previewed = useMemo(
    () => resolveBuild((hovered && resolveLook(hovered, looks.allLooks)) ?? build ?? inherited),
    [hovered, looks, build, inherited],
  )
  const pick = (ref: LookRef | null) => {
    const look = ref && resolveLook(ref, looks.allLooks)
    setPicked(ref ?? undefined)
    if (look !== undefined) setBuild(look ? combineLook(look, build) : undefined)
  }
  const write = (record: TextBuildSpec | undefined) =>
    boxScope ? boxScope.onApply(record, motion) : binding.onCommit(record)
  const apply = () => {
    dock.apply()
    overlap.apply()
    write(build ? toStoredBuild(build) : canClear ? undefined : { type: 'none', durationMs: 0 })
  }
  const left = (
    <>
      <MotionBuildPreview layer={source.layer} build={previewed} />
      {!boxScope && <MotionPreviewSourcePicker {...source} />}
    </>
  )
  const note = boxScope
    ? `Apply sets the motion of “${boxScope.layer.name}”.`
    : `Apply sets the text animation for: ${scopeLabel}.`
  return (
    <>
      <Columns
        leftPx={380}
        left={
          <>
            {left}
            <LooksGallery
              {...looks}
              current={currentLookOf(build, looks.allLooks)}
              onPick={pick}
              onHover={setHovered}
            />
          </>
        }
      >
        {canClear && !build && <InheritanceNotice note={inheritFrom} />}
        <MotionBandEditor
          value={build}
          layer={source.layer}
          picked={picked}
          inherit={canClear ? inheritFrom : undefined}
          onPick={pick}
          onChange={setBuild}
          onCommit={noStep}
        />
        {boxScope && <ThroughoutRow motion={motion} layerType="text" onChange={setMotion} onCommit={noStep} />}
        {overlap.field}
      </Columns>
      {dock.node}
      <EditorFooter {...{ binding, note, onClose }} onApply={apply} onUseDefault={() => write(undefined)} />
    </>
  )
}
