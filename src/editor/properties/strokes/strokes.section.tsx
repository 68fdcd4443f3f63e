import { useEffect, useEffectEvent, useState } from 'react'
import type { Stroke } from '../../../fills/fill.ts'
import { SelectField } from '../../inspector/SelectField.tsx'
import type { PropertySection, SectionProps } from '../section.ts'
import { AddButton } from '../SectionFrame.tsx'
import {
  buildStrokesPatch,
  canHaveStrokes,
  duplicatedStroke,
  getLayerStrokes,
  movedStroke,
  nextStroke,
  stackingOf,
  withStacking,
} from './strokeEdits.ts'
import { StrokeRow } from './StrokeRow.tsx'

const stackings = [
  ['concentric', 'From edge'],
  ['outward', 'Stacked outward'],
] as const

/** The id of the stroke whose row is being dragged, until the pointer is let go anywhere. */
function useDraggedStroke(onEnd: () => void) {
  const [draggedId, setDraggedId] = useState<string | null>(null)
  const end = useEffectEvent(() => {
    setDraggedId(null)
    onEnd()
  })
  useEffect(() => {
    if (draggedId === null) return
    const watch = new AbortController()
    for (const name of ['pointerup', 'pointercancel', 'blur'])
      window.addEventListener(name, () => end(), { signal: watch.signal })
    return () => watch.abort()
  }, [draggedId])
  return [draggedId, setDraggedId] as const
}

function StrokeRows(props: SectionProps & { openId: string | null; onOpen: (id: string | null) => void }) {
  const { layer, onChange, pushHistory, openId, onOpen } = props
  const [draggedId, setDraggedId] = useDraggedStroke(pushHistory)
  const strokes = getLayerStrokes(layer)
  const draggedAt = strokes.findIndex(({ id }) => id === draggedId)
  const downwards = stackingOf(layer) === 'outward' ? 1 : -1
  const write = (next: Stroke[]) => onChange(buildStrokesPatch(layer, next))
  const choose = (next: Stroke[]) => {
    write(next)
    pushHistory()
  }
  const gripOf = (at: number) => ({
    place: downwards > 0 ? strokes.length - at : at + 1,
    count: strokes.length,
    onDragStart: () => setDraggedId(strokes[at]!.id),
    onStep: (rows: number) => strokes[at + rows * downwards] && choose(movedStroke(strokes, at, at + rows * downwards)),
  })
  const rows = strokes.map((stroke, at) => (
    <StrokeRow
      key={stroke.id}
      {...{ layer, stroke, pushHistory }}
      onChange={(next) => write(strokes.with(at, next))}
      grip={strokes.length > 1 ? gripOf(at) : null}
      isDragged={at === draggedAt}
      onDragOver={() => draggedAt >= 0 && at !== draggedAt && write(movedStroke(strokes, draggedAt, at))}
      isOpen={stroke.id === openId}
      onToggleOpen={() => onOpen(stroke.id === openId ? null : stroke.id)}
      onDuplicate={() => choose(duplicatedStroke(strokes, at))}
      onDelete={() => choose(strokes.toSpliced(at, 1))}
    />
  ))
  return downwards > 0 ? rows : rows.toReversed()
}

function StrokesPanel(props: SectionProps) {
  const { layer, onChange, pushHistory } = props
  const [openId, setOpenId] = useState<string | null>(null)
  const strokes = getLayerStrokes(layer)
  const add = () => {
    const stroke = nextStroke(layer)
    setOpenId(stroke.id)
    onChange(buildStrokesPatch(layer, [...strokes, stroke]))
    pushHistory()
  }
  const stack = (stacking: string) => {
    onChange(withStacking(layer, stacking))
    pushHistory()
  }
  return (
    <>
      {strokes.length > 1 && (
        <SelectField label="Stacking" value={stackingOf(layer)} options={stackings} onChange={stack} />
      )}
      <StrokeRows {...props} openId={openId} onOpen={setOpenId} />
      <AddButton name="Add stroke" onClick={add}>
        Stroke
      </AddButton>
    </>
  )
}

export default {
  key: 'strokes',
  title: 'Strokes',
  order: 22,
  isOpenAtFirst: true,
  isFor: canHaveStrokes,
  Section: StrokesPanel,
} satisfies PropertySection
