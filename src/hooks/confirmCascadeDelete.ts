import type { Layer } from '../layers/layer.ts'
import { createLayerTree } from '../layers/layerTree.ts'
import { confirmService } from '../services/app/confirmService.ts'

const undoNote = 'This can be undone using ⌘/Ctrl+Z.'

/** Every way to delete layers by hand goes through here: a group takes more with it than one sees. */
export async function confirmCascadeDelete(
  ids: string[],
  layers: readonly Layer[],
  deleteLayers: (ids: string[]) => void,
): Promise<void> {
  if (ids.length === 0) return
  const groups = layers.filter(({ id, type }) => ids.includes(id) && (type === 'group' || type === 'frame'))
  if (groups.length === 0) return deleteLayers(ids)
  const count = createLayerTree(layers).descendantsOf(ids).length
  const subject = groups.length === 1 ? `"${groups[0]!.name || 'Untitled'}"` : `${groups.length} groups`
  const isConfirmed = await confirmService.confirm({
    title: 'Delete group?',
    body: count
      ? `Deleting ${subject} will also remove ${count} layer${count === 1 ? '' : 's'} inside. ${undoNote}`
      : `Delete ${subject}? ${undoNote}`,
    confirmLabel: 'Delete',
    confirmColor: 'error',
    dontShowAgainKey: 'cascade-delete-group',
  })
  if (isConfirmed) deleteLayers(ids)
}
