import Box from '@mui/material/Box'
import { useEffect } from 'react'
import type { EffectCatalogEntry } from '../../../fills/effectCatalog.ts'
import type { Fill } from '../../../fills/fill.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { Layer } from '../../../layers/layer.ts'
import { Hint } from '../../../ui/fields/fieldLayout.tsx'
import { useExpandedRows } from '../../../ui/fields/RowCard.tsx'
import { useListDrag } from '../../../ui/fields/useListDrag.ts'
import { fillsOf } from '../../properties/layerPaint.ts'
import { AddEffectButton, AddFillButton } from './addMenus.tsx'
import { FillRow } from './FillRow.tsx'
import { layerFillStack, stackOperations, type FillStack } from './fillStack.ts'

interface Rows {
  /** Bottom first. */
  fills: readonly Fill[]
  stack: FillStack
  /** Without one, only effects are offered. */
  layer?: Layer | undefined
  isEffectOffered?: (entry: EffectCatalogEntry) => boolean
  /** As in a tree. */
  isFlat?: boolean
}

/** The rows of a stack, what lies on top first, and the buttons that add to it. */
export function useFillRows({ fills, stack, layer, isEffectOffered, isFlat }: Rows) {
  const { open, propsOf } = useExpandedRows()
  const operations = stackOperations(stack)
  const dragOf = useListDrag({ onMove: operations.move, onEnd: stack.commit })
  const askedFor = useEditorStore(({ _autoExpandFillId: id }) =>
    !isFlat && fills.some((fill) => fill.id === id) ? id : null,
  )
  useEffect(() => {
    if (!askedFor) return
    open(askedFor)
    useEditorStore.setState({ _autoExpandFillId: null })
  }, [askedFor, open])
  const onAdd = (fill: Fill) => {
    operations.add(fill)
    open(fill.id)
  }
  const rowOf = (fill: Fill) => {
    const { id } = fill
    const card = {
      ...propsOf(id),
      isFlat,
      drag: dragOf(id),
      onToggleVisibility: () => operations.toggle(id),
      onDuplicate: () => operations.duplicate(id),
      onDelete: () => operations.remove(id),
    }
    return (
      <FillRow
        key={id}
        {...{ fill, layer, card }}
        onUpdate={(patch, commit) => operations.update(id, patch, commit)}
        onCommit={stack.commit}
      />
    )
  }
  const addButtons = (
    <>
      {layer && layer.type !== 'image' && <AddFillButton fills={fills} onAdd={onAdd} />}
      <AddEffectButton layer={layer} isOffered={isEffectOffered} onAdd={onAdd} />
    </>
  )
  return { rows: fills.toReversed().map(rowOf), addButtons }
}

export function FillStackRows(props: Rows) {
  const { rows, addButtons } = useFillRows(props)
  return (
    <>
      {rows}
      {!rows.length && <Hint>An effect acts on everything below it in this list.</Hint>}
      <Box sx={{ display: 'flex', flexWrap: 'wrap', columnGap: 1 }}>{addButtons}</Box>
    </>
  )
}

/** Everything that paints a layer, and the effects on it. */
export default function FillStackPanel({ layer }: { layer: Layer }) {
  return <FillStackRows layer={layer} fills={fillsOf(layer)} stack={layerFillStack(layer.id)} />
}
