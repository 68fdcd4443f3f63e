import ListSubheader from '@mui/material/ListSubheader'
import MenuItem from '@mui/material/MenuItem'
import { useState } from 'react'
import { createFill } from '../../../fills/createFill.ts'
import {
  EFFECT_GROUP_LABELS,
  getEffectEntry,
  getEssentialEffectsByGroup,
  getMoreEffectsByGroup,
  type EffectCatalogEntry,
} from '../../../fills/effectCatalog.ts'
import type { Fill } from '../../../fills/fill.ts'
import { withLayerFills } from '../../../layers/fillLists.ts'
import { fillsOf } from '../layerPaint.ts'
import type { SectionProps } from '../section.ts'
import { AddButton, captionLook } from './AddButton.tsx'
import { AdjustmentRow, useExpandedRows } from './AdjustmentRow.tsx'
import { currentLayer, patched } from './editedLayer.ts'
import { ParamControls } from './ParamControls.tsx'

const valuesOf = (fill: Fill, { record }: EffectCatalogEntry) =>
  ((record ? fill[record] : fill.effect?.params) ?? {}) as Record<string, unknown>

function withValues(fill: Fill, entry: EffectCatalogEntry, patch: Record<string, unknown>): Fill {
  const effect = { ...fill.effect, type: fill.type, params: patched(fill.effect?.params, patch) }
  return { ...fill, effect, ...(entry.record && { [entry.record]: patched(valuesOf(fill, entry), patch) }) }
}

function EffectMenu({ onSelect }: { onSelect: (type: string) => void }) {
  const [showsMore, setShowsMore] = useState(false)
  const rowsOf = (groups: ReturnType<typeof getMoreEffectsByGroup>, close: () => void) =>
    [...groups].flatMap(([group, entries]) => [
      <ListSubheader key={`${group}-${entries[0]!.tier}`} sx={captionLook}>
        {EFFECT_GROUP_LABELS[group]}
      </ListSubheader>,
      ...entries.map(({ type, label }) => (
        <MenuItem
          key={type}
          onClick={() => {
            close()
            onSelect(type)
          }}
        >
          {label}
        </MenuItem>
      )),
    ])
  const more = (
    <MenuItem key="more" onClick={() => setShowsMore(true)}>
      More effects…
    </MenuItem>
  )
  const rows = (close: () => void) => [
    ...rowsOf(getEssentialEffectsByGroup(), close),
    ...(showsMore ? rowsOf(getMoreEffectsByGroup(), close) : [more]),
  ]
  return <AddButton label="Add effect" rows={rows} />
}

/** The rows of the fill stack that act on the paint below them, the topmost first. */
export default function EffectsSection({ layer, onChange, pushHistory }: SectionProps) {
  const expanded = useExpandedRows()
  const change = (next: (fills: Fill[]) => Fill[]) =>
    onChange(withLayerFills(currentLayer(layer), next(fillsOf(currentLayer(layer)))))
  const commit = (next: (fills: Fill[]) => Fill[]) => {
    change(next)
    pushHistory()
  }
  const add = (type: string) => {
    const fill = createFill(type)
    commit((fills) => [...fills, fill])
    expanded.open(fill.id)
  }
  const rowOf = (fill: Fill) => {
    const entry = getEffectEntry(fill.type)
    if (!entry) return null
    const edited = (edit: (now: Fill) => Fill) => (fills: Fill[]) =>
      fills.map((one) => (one.id === fill.id ? edit(one) : one))
    const onToggle = (visible: boolean) => commit(edited((now) => ({ ...now, visible })))
    const onDelete = () => commit((fills) => fills.filter(({ id }) => id !== fill.id))
    const write = (patch: Record<string, unknown>) => change(edited((now) => withValues(now, entry, patch)))
    return (
      <AdjustmentRow
        key={fill.id}
        label={entry.label}
        enabled={fill.visible}
        {...{ onToggle, onDelete }}
        {...expanded.propsOf(fill.id)}
      >
        <ParamControls params={entry.params} values={valuesOf(fill, entry)} onChange={write} onCommit={pushHistory} />
      </AdjustmentRow>
    )
  }
  return (
    <>
      {fillsOf(layer).toReversed().map(rowOf)}
      <EffectMenu onSelect={add} />
    </>
  )
}
