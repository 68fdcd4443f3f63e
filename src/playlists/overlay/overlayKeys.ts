import { findCommand, runCommand } from '../../ui/commands/registry.ts'
import { isEditableTarget } from '../../ui/keys/keyRouter.ts'
import { matchesKeys } from '../../ui/keys/chords.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { toastService } from '../../services/app/toastService.ts'
import { itemEditsOf } from '../rows/itemEdits.ts'

const { getState } = useEditorStore
export const overlayId = 'playlist-overlay'

export function stepHistory(direction: 'undo' | 'redo'): void {
  const step = direction === 'undo' ? getState().undoPlaylistOverlay('') : getState().redoPlaylistOverlay('')
  step.catch((error: unknown) => {
    console.error(`[playlistSlice] ${direction} failed:`, error)
    toastService.error('Playlist change could not be saved.')
  })
}

/** False when the key means nothing to the rows. */
function actOnRows({ key, altKey }: KeyboardEvent): boolean {
  const { openPlaylistFile: playlist, selectedItemId } = getState()
  if (!playlist || altKey) return false
  const { items } = playlist
  const at = items.findIndex(({ id }) => id === selectedItemId)
  if (key === 'ArrowDown' || key === 'ArrowUp') {
    const next = items[key === 'ArrowDown' ? at + 1 : Math.max(0, at - 1)]
    if (next) getState().selectItem(next.id)
    return true
  }
  if ((key !== 'Delete' && key !== 'Backspace') || at < 0) return false
  getState().selectItem((items[at + 1] ?? items[at - 1])?.id ?? null)
  void itemEditsOf(playlist.id).remove(items[at]!.id)
  return true
}

export function handleOverlayKeys(event: KeyboardEvent): boolean {
  const target = event.target as HTMLElement
  // For a moment after its row went, the focus is nowhere: the canvas behind must not get the next Delete.
  const isAdrift = target === document.body
  if (!isAdrift && !target.closest(`#${overlayId}`)) return false
  const isKeyOf = (commandId: string) => findCommand(commandId)?.keys.some((keys) => matchesKeys(event, keys))
  if (isKeyOf('command-palette')) return runCommand('command-palette')
  const direction = (['undo', 'redo'] as const).find(isKeyOf)
  // The field for adding is empty after each row, and has nothing of its own to take back.
  const isInText = isEditableTarget(target) && !(direction && target.matches('input[role=combobox]:placeholder-shown'))
  if (isInText) return false
  if (direction) stepHistory(direction)
  return direction !== undefined || actOnRows(event) || isAdrift
}
