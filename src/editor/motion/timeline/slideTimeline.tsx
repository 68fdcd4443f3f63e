import Box from '@mui/material/Box'
import { useRef, useState } from 'react'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { Layer } from '../../../layers/layer.ts'
import { getVariantLayers } from '../../../model/variantLayers.ts'
import { textBuildTiming } from '../../../motion/buildTracks.ts'
import {
  resolveBuild,
  timingBaseline,
  toEditedBuild,
  toStoredBuild,
  type EditedBuild,
} from '../../../motion/editing/buildParams.ts'
import { editRowParams, type RowEdit, type TimelineInput } from '../../../motion/editing/timelineModel.ts'
import { pickOverlapWriter } from '../../../motion/editing/transitions.ts'
import { isPlayableTextBuild, type TextBuildRecord } from '../../../motion/resolveTextBuild.ts'
import { stackLook } from '../../../ui/fields/fieldLayout.tsx'
import { useMotionDefaults, useNextSlide } from '../motionScopes.ts'
import { countBuildUnits } from '../preview/previewModel.ts'
import { BuildTimeline } from './BuildTimeline.tsx'
import type { OverlapView } from './NextSlideLane.tsx'

const { getState } = useEditorStore
const playedBy = ({ textBuild }: Layer, bandBuild: TextBuildRecord | undefined) =>
  textBuild?.type ? textBuild : bandBuild

/** The texts that build, in the order in which they are read. */
function timelineInputs(layers: readonly Layer[], bandBuild: TextBuildRecord | undefined): TimelineInput[] {
  return layers
    .filter(({ type, visible }) => type === 'text' && visible)
    .toSorted((one, other) => one.y - other.y || one.x - other.x)
    .flatMap((layer) => {
      const build = resolveBuild(playedBy(layer, bandBuild))
      return isPlayableTextBuild(build) ? { layer, build, count: countBuildUnits(layer, build.granularity) } : []
    })
}

/** Turns the edits of a gesture into changes of a layer. A text that inherited its build gets one of its own. */
function useRowChanges(inputs: readonly TimelineInput[], bandBuild: TextBuildRecord | undefined) {
  const baseline = useRef<ReturnType<typeof timingBaseline> | null>(null)
  return (layerId: string, edit: RowEdit, commit: boolean): Partial<Layer> => {
    const input = inputs.find(({ layer }) => layer.id === layerId)
    if (!input) return {}
    if (edit.key === 'buildStep') return { buildStep: edit.value || undefined }
    const from = baseline.current ?? timingBaseline(input.build)
    baseline.current = commit ? null : from
    const { type, params } = toEditedBuild(playedBy(input.layer, bandBuild))!
    return { textBuild: toStoredBuild({ type, params: editRowParams(params, edit, from, input.count) }) }
  }
}

/** The overlap into the next slide. What is dragged waits here until `write` is called. */
function useNextOverlap(onCommit?: 'write') {
  const { slide, variantKey, variant, bandBuild, overlapLevels } = useNextSlide()
  const [pending, setPending] = useState<{ valueMs: number | undefined } | null>(null)
  const writer = pickOverlapWriter(overlapLevels, { slide: `${slide?.name || 'the next slide'}’s transition` })
  const write = (value = pending) => {
    if (value) writer?.commit(writer.specWith(value.valueMs))
    setPending(null)
  }
  const incoming = slide && variantKey ? timelineInputs(getVariantLayers(slide, variantKey), bandBuild) : []
  const view: OverlapView | undefined = slide && {
    valueMs: (pending ?? writer)?.valueMs,
    transitionPreset: writer?.spec.type ?? variant?.transition?.type ?? 'cut',
    writerLabel: writer && `${writer.writes} (not in ⌘Z)`,
    incomingInMs: Math.max(0, ...incoming.map(({ build, count }) => textBuildTiming(build, count).inEndMs)),
    onChange: (valueMs, commit) => (commit && onCommit ? write({ valueMs }) : setPending({ valueMs })),
  }
  return { view, write }
}

/** In the panel: every gesture is written at once, as one step. */
export function SlideBuildTimeline({ layerId }: { layerId: string }) {
  const { band, bandBuild } = useMotionDefaults()
  const inputs = timelineInputs(
    useEditorStore((state) => state.layers),
    bandBuild,
  )
  const changesFor = useRowChanges(inputs, bandBuild)
  const overlap = useNextOverlap('write')
  const onRowEdit = (id: string, edit: RowEdit, commit: boolean) => {
    getState().updateLayer(id, changesFor(id, edit, commit))
    if (commit) getState().pushHistory(true)
  }
  if (!inputs.length) return null
  return (
    <BuildTimeline
      {...{ band, inputs, onRowEdit }}
      layout="stacked"
      title="Timeline · this slide"
      selectedId={layerId}
      overlap={overlap.view}
    />
  )
}

interface EditedBox {
  layerId: string
  build: EditedBuild | undefined
  setBuild: (build: EditedBuild) => void
}

/** In the large editor: everything waits for `apply`. */
export function useTimelineDock(box: EditedBox | undefined) {
  const { band, bandBuild } = useMotionDefaults()
  const [pending, setPending] = useState<Record<string, Partial<Layer>>>({})
  const layers = useEditorStore((state) => state.layers)
  const shown = (layer: Layer) => ({
    ...layer,
    ...pending[layer.id],
    ...(layer.id === box?.layerId && { textBuild: box.build }),
  })
  const inputs = box ? timelineInputs(layers.map(shown), bandBuild) : []
  const changesFor = useRowChanges(inputs, bandBuild)
  const overlap = useNextOverlap()
  const onRowEdit = (id: string, edit: RowEdit, commit: boolean) => {
    const changes = changesFor(id, edit, commit)
    if (id === box?.layerId && changes.textBuild) box.setBuild(toEditedBuild(changes.textBuild)!)
    else setPending((held) => ({ ...held, [id]: { ...held[id], ...changes } }))
  }
  const title = `Mini timeline · this ${band}`
  return {
    node: box && inputs.length > 0 && (
      <Box
        sx={{ ...stackLook, flexShrink: 0, gap: 0.25, maxHeight: 'min(220px, 24vh)', px: 3, pt: 1, overflowY: 'auto' }}
      >
        <BuildTimeline
          {...{ band, inputs, onRowEdit, title }}
          layout="wide"
          selectedId={box.layerId}
          overlap={overlap.view}
        />
      </Box>
    ),
    apply: () => {
      const changes = Object.entries(pending).map(([id, own]) => ({ id, changes: own }))
      if (changes.length) getState().updateLayers(changes)
      overlap.write()
    },
  }
}
