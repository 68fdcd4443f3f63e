import type { Fill } from '../../../fills/fill.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { withLayerFills } from '../../../layers/fillLists.ts'
import { writeShapeFills, writeVectorFills } from '../../../layers/fillMirrors.ts'
import type { Layer } from '../../../layers/layer.ts'
import { generateUuid } from '../../../model/ids.ts'
import { moveEntry } from '../../../ui/fields/useListDrag.ts'
import { patched } from '../../properties/effects/editedLayer.ts'
import { fillsOf } from '../../properties/layerPaint.ts'

/** Where a list of fills and effects is kept: on a layer, in one of its states, on a live input. */
export interface FillStack {
  /** As it is now, bottom first: a drag in a colour picker lasts longer than one drawing of the panel. */
  read: () => Fill[]
  /** Records no step. */
  write: (fills: Fill[]) => void
  commit: () => void
}

/** The single fill that older records keep beside the list would come back when the list is empty. */
export function fillsPatch(layer: Layer, fills: Fill[]): Partial<Layer> {
  if (layer.shape?.fillType ?? layer.shape?.fill) return { shape: writeShapeFills(layer, fills) }
  if (layer.vector?.fillType ?? layer.vector?.fill) return { vector: writeVectorFills(layer, fills) }
  return withLayerFills(layer, fills)
}

export function layerFillStack(layerId: string): FillStack {
  const { getState } = useEditorStore
  const layerNow = () => getState().layers.find(({ id }) => id === layerId)
  return {
    read: () => {
      const layer = layerNow()
      return layer ? fillsOf(layer) : []
    },
    write: (fills) => {
      const layer = layerNow()
      if (layer) getState().updateLayer(layerId, fillsPatch(layer, fills))
    },
    commit: () => getState().pushHistory(),
  }
}

/** A patch replaces whole records; a field that it leaves undefined is taken away. */
export type FillPatch = Partial<Fill> | ((now: Fill) => Partial<Fill>)

export function stackOperations({ read, write, commit }: FillStack) {
  const step = (change: (fills: Fill[]) => Fill[]) => {
    write(change(read()))
    commit()
  }
  const update = (id: string, patch: FillPatch, ends = false) => {
    write(
      read().map((fill) => (fill.id === id ? patched(fill, typeof patch === 'function' ? patch(fill) : patch) : fill)),
    )
    if (ends) commit()
  }
  return {
    update,
    add: (fill: Fill) => step((fills) => [...fills, fill]),
    remove: (id: string) => step((fills) => fills.filter((fill) => fill.id !== id)),
    duplicate: (id: string) =>
      step((fills) =>
        fills.flatMap((fill) => (fill.id === id ? [fill, { ...structuredClone(fill), id: generateUuid() }] : fill)),
      ),
    toggle: (id: string) => update(id, ({ visible }) => ({ visible: !visible }), true),
    move: (movedId: string, targetId: string) => write(moveEntry(read(), movedId, targetId)),
  }
}

/** What the editor of one kind of fill is given. */
export interface FillEditorProps {
  fill: Fill
  /** Absent in the effects of a live input. */
  layer?: Layer | undefined
  onUpdate: (patch: FillPatch, commit?: boolean) => void
  /** Ends an edit that was written while it ran. */
  onCommit: () => void
}
