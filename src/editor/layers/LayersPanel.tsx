import Box from '@mui/material/Box'
import Typography from '@mui/material/Typography'
import { Fragment, lazy, Suspense, useEffect, useMemo, useState } from 'react'
import { onKeys } from '../../ui/keys/keyRouter.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { CanvasContextMenu, type ContextMenuPlace } from '../canvas/CanvasContextMenu.tsx'
import { ChosenLayer } from './ChosenLayer.tsx'
import { buildLayerTree, listRows } from './layerRows.ts'
import { LayerRowView, type RowActions } from './LayerRowView.tsx'
import { useRowDrag } from './useRowDrag.ts'

const { getState } = useEditorStore
const LayerDetails = lazy(() => import('./LayerDetails.tsx'))

/** The rows that can be seen, from top to bottom. */
const rowElements = () => Array.from(document.querySelectorAll<HTMLElement>('[data-layer-row]'))
const idOf = (row: HTMLElement) => row.dataset['layerRow']!

/** From the first chosen row to this one, as in every list. */
function chooseUpTo(layerId: string): void {
  const ids = rowElements().map(idOf)
  const from = ids.findIndex((id) => getState().selectedLayerIds.includes(id))
  const to = ids.indexOf(layerId)
  if (from < 0) return getState().selectLayer(layerId)
  getState().selectLayers(ids.slice(Math.min(from, to), Math.max(from, to) + 1))
}

function change(layerId: string, patch: { visible?: boolean; locked?: boolean; name?: string }): void {
  getState().updateLayer(layerId, patch)
  getState().pushHistory(true)
}
const layerNow = (layerId: string) => getState().layers.find(({ id }) => id === layerId)

function toggleLock(layerId: string): void {
  const isLocked = layerNow(layerId)?.locked
  change(layerId, { locked: !isLocked })
  // What is locked can't be moved, so it must not stay chosen.
  const state = getState()
  if (!isLocked) state.setSelectedLayerIds(state.selectedLayerIds.filter((id) => id !== layerId))
}

const toggled = (layerId: string) => (ids: ReadonlySet<string>) => {
  const next = new Set(ids)
  if (!next.delete(layerId)) next.add(layerId)
  return next
}

interface Doing {
  setClosed: (change: (closed: ReadonlySet<string>) => ReadonlySet<string>) => void
  setDetailed: Doing['setClosed']
  setEditing: (layerId: string | null) => void
  setMenu: (place: ContextMenuPlace) => void
}
const rowActions = ({ setClosed, setDetailed, setEditing, setMenu }: Doing): RowActions => ({
  choose: (layerId, event) => {
    if (event.shiftKey) chooseUpTo(layerId)
    else getState().selectLayer(layerId, event.ctrlKey || event.metaKey)
  },
  openMenu: (layerId, event) => {
    event.preventDefault()
    const isLocked = layerNow(layerId)?.locked
    if (isLocked) getState().deselectAll()
    else if (!getState().selectedLayerIds.includes(layerId)) getState().selectLayer(layerId)
    setMenu({ x: event.clientX, y: event.clientY, ...(isLocked && { lockedLayerId: layerId }) })
  },
  toggleOpen: (layerId) => setClosed(toggled(layerId)),
  toggleDetails: (layerId) => setDetailed(toggled(layerId)),
  toggleVisible: (layerId) => change(layerId, { visible: !layerNow(layerId)?.visible }),
  toggleLock,
  edit: setEditing,
  rename: (layerId, name) => change(layerId, { name }),
})

const levelOf = (row: HTMLElement) => Number(row.getAttribute('aria-level'))

/** Keys of the row that has the focus. The others go on to the canvas, as deleting and copying. */
function actByKey(event: KeyboardEvent, actions: RowActions): boolean {
  const row = event.target as HTMLElement
  const rows = rowElements()
  const at = rows.indexOf(row)
  if (at < 0 || event.ctrlKey || event.metaKey || event.altKey) return false
  const { key } = event
  const isOpen = row.getAttribute('aria-expanded')
  if (key === 'ArrowDown' || key === 'ArrowUp') rows[at + (key === 'ArrowDown' ? 1 : -1)]?.focus()
  else if (key === 'ArrowLeft' && isOpen === 'true') actions.toggleOpen(idOf(row))
  else if (key === 'ArrowRight' && isOpen === 'false') actions.toggleOpen(idOf(row))
  else if (key === 'ArrowLeft')
    rows
      .slice(0, at)
      .findLast((one) => levelOf(one) < levelOf(row))
      ?.focus()
  else if (key === ' ') actions.choose(idOf(row), event)
  else if (key === 'Enter' || key === 'F2') actions.edit(idOf(row))
  else return key === 'ArrowRight'
  return true
}

function useRows() {
  const layers = useEditorStore((state) => state.layers)
  const [closed, setClosed] = useState<ReadonlySet<string>>(new Set())
  const rows = useMemo(() => listRows(buildLayerTree(layers), closed), [layers, closed])
  return { rows, closed, setClosed }
}

/** All layers of the slide, the front one first. */
export function LayersPanel() {
  const { rows, closed, setClosed } = useRows()
  const chosen = useEditorStore((state) => state.selectedLayerIds)
  const [editing, setEditing] = useState<string | null>(null)
  const [menu, setMenu] = useState<ContextMenuPlace | null>(null)
  const [detailed, setDetailed] = useState<ReadonlySet<string>>(new Set())
  const actions = useMemo(() => rowActions({ setClosed, setDetailed, setEditing, setMenu }), [setClosed])
  useEffect(() => onKeys('mode', (event) => actByKey(event, actions)), [actions])
  const drag = useRowDrag()
  const current = rows.find(({ layer }) => chosen.includes(layer.id)) ?? rows[0]
  if (!rows.length)
    return (
      <Typography sx={{ p: 3, textAlign: 'center', color: 'text.disabled', fontSize: 12 }}>
        Nothing is on this slide yet.
      </Typography>
    )
  return (
    <>
      <Box role="tree" aria-label="Layers" aria-multiselectable {...drag.list} sx={{ py: 0.5 }}>
        {rows.map(({ layer, depth, hasChildren }) => (
          <Fragment key={layer.id}>
            <LayerRowView
              showsDetails={detailed.has(layer.id)}
              layer={layer}
              depth={depth}
              isOpen={hasChildren ? !closed.has(layer.id) : null}
              isChosen={chosen.includes(layer.id)}
              isCurrent={layer === current?.layer}
              isEditing={editing === layer.id}
              drop={drag.drop?.layerId === layer.id ? drag.drop.dropPosition : null}
              actions={actions}
            />
            <Suspense>{detailed.has(layer.id) && <LayerDetails layer={layer} depth={depth} />}</Suspense>
          </Fragment>
        ))}
      </Box>
      {/* Above the rows it would push them away under the pointer. */}
      <ChosenLayer />
      <CanvasContextMenu place={menu} onClose={() => setMenu(null)} />
    </>
  )
}
