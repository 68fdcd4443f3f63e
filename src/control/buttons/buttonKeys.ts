import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { matchesKeys } from '../../ui/keys/chords.ts'
import { isInDialog, isEditableTarget } from '../../ui/keys/keyRouter.ts'
import { executeButtonAction } from './buttonActions.ts'

const { getState } = useEditorStore

/** Those of every page; the page that is shown comes first. */
export function buttonsWithKeys() {
  const { ctrlPages, ctrlActivePageId } = getState()
  const pages = ctrlPages.toSorted((a, b) => Number(b.id === ctrlActivePageId) - Number(a.id === ctrlActivePageId))
  return pages.flatMap(({ buttons }) => buttons).filter(({ hotkey }) => hotkey)
}
export const isShowControlHotkey = (key: string): boolean =>
  buttonsWithKeys().some(({ hotkey }) => hotkey!.toLowerCase() === key.toLowerCase())

export function pressButtonByKey(event: KeyboardEvent): boolean {
  const { playlistOverlay, ctrlLayoutDraft } = getState()
  if (isEditableTarget(event.target) || isInDialog(event.target) || playlistOverlay || ctrlLayoutDraft) return false
  const button = buttonsWithKeys().find(({ hotkey }) => matchesKeys(event, hotkey!))
  if (button && !event.repeat) void executeButtonAction(button.action)
  return button !== undefined
}
