import DeleteOutlined from '@mui/icons-material/DeleteOutlined'
import DragIndicator from '@mui/icons-material/DragIndicator'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import Typography from '@mui/material/Typography'
import { useEffect, useState } from 'react'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import {
  createSlideGroup,
  deleteSlideGroup,
  loadSlideGroups,
  newSlideGroupId,
  reorderSlideGroups,
  updateSlideGroup,
  type SlideGroup,
} from '../../../services/projectFolder/library/slideGroups.ts'
import { useSlideGroups } from '../../../services/projectFolder/library/useSlideGroups.ts'
import { useListDrag, type RowDrag } from '../../../ui/fields/useListDrag.ts'
import { Intro } from '../parts.tsx'
import { ColorSwatchPicker, ExportColorSwatch } from './groupSwatches.tsx'
import { CommittedField, confirmDelete, NewEntryRow, RowButton, saving } from './vocabularyParts.tsx'

const firstColor = '#2196f3'
const columns = {
  display: 'grid',
  gridTemplateColumns: '24px 24px 1fr 84px 30px',
  alignItems: 'center',
  gap: 1,
  p: 0.5,
}

async function remove({ id, name }: SlideGroup): Promise<void> {
  const count = useEditorStore.getState().slides.filter(({ groupId }) => groupId === id).length
  if (await confirmDelete(name, count, 'slide')) await saving(deleteSlideGroup(id))
}

function GroupRow({ group, drag }: { group: SlideGroup; drag: RowDrag }) {
  const { id, name } = group
  const update = (patch: Parameters<typeof updateSlideGroup>[1]) => void saving(updateSlideGroup(id, patch))
  const outline = drag.isDragged ? '1px solid var(--accent-main)' : 'none'
  return (
    <Box role="group" aria-label={name} {...drag.marks} sx={{ ...columns, outline, borderRadius: 'var(--radius-md)' }}>
      <ButtonBase
        aria-label="Drag to reorder"
        title="Drag to reorder"
        onPointerDown={drag.onGripDown}
        onKeyDown={({ key }) => (key === 'ArrowUp' || key === 'ArrowDown') && drag.onStep(key === 'ArrowUp' ? -1 : 1)}
        sx={{ height: 28, cursor: 'grab', color: 'text.disabled', '&:focus-visible': { color: 'primary.main' } }}
      >
        <DragIndicator sx={{ fontSize: 18 }} />
      </ButtonBase>
      <ColorSwatchPicker
        value={group.displayColor}
        title={`Display color for ${name}`}
        onChange={(displayColor) => update({ displayColor })}
      />
      <CommittedField label={`Name for ${name}`} value={name} onCommit={(text) => text && update({ name: text })} />
      <ExportColorSwatch value={group.exportColor} onChange={(exportColor) => update({ exportColor })} />
      <RowButton label={`Delete ${name}`} onClick={() => remove(group)}>
        <DeleteOutlined />
      </RowButton>
    </Box>
  )
}

/** While a row is dragged the order is the panel's own; it is saved once, at the end. */
function useDraggedOrder(saved: readonly SlideGroup[]) {
  const [order, setOrder] = useState<string[] | null>(null)
  const [isDropped, setDropped] = useState(false)
  const groups = order ? order.flatMap((id) => saved.find((group) => group.id === id) ?? []) : saved
  const dragOf = useListDrag({
    onMove(movedId, targetId) {
      const ids = groups.map(({ id }) => id)
      setOrder(ids.filter((id) => id !== movedId).toSpliced(ids.indexOf(targetId), 0, movedId))
    },
    onEnd: () => setDropped(true),
  })
  useEffect(() => {
    if (!isDropped || !order) return
    void saving(reorderSlideGroups(order)).then(() => {
      setOrder(null)
      setDropped(false)
    })
  }, [isDropped, order])
  return { groups, dragOf }
}

function NewGroup() {
  const [displayColor, setColor] = useState(firstColor)
  const add = (name: string) => {
    void saving(createSlideGroup({ id: newSlideGroupId(), name, displayColor }))
    setColor(firstColor)
  }
  const swatch = <ColorSwatchPicker value={displayColor} title="New group color" onChange={setColor} />
  return <NewEntryRow title="New group" placeholder="Group name" before={swatch} onAdd={add} />
}

export function SlideGroupsPanel() {
  const { groups, dragOf } = useDraggedOrder(useSlideGroups())
  const [isLoaded, setLoaded] = useState(false)
  useEffect(() => void loadSlideGroups().then(() => setLoaded(true)), [])
  return (
    <>
      <Intro>Color-code song sections across every project in your library.</Intro>
      {isLoaded ? (
        <>
          <Box aria-hidden sx={{ ...columns, py: 0, fontSize: 11, color: 'text.disabled' }}>
            <Box sx={{ gridColumn: 3 }}>Name</Box>
            <Box sx={{ textAlign: 'center' }}>ProPresenter</Box>
          </Box>
          {groups.map((group) => (
            <GroupRow key={group.id} group={group} drag={dragOf(group.id)} />
          ))}
          <NewGroup />
        </>
      ) : (
        <Typography color="textSecondary">Loading...</Typography>
      )}
    </>
  )
}
