import type { ComponentType } from 'react'
import type { HandlePress } from './handleDrag.ts'

/**
 * A way to edit one layer that takes the canvas over, such as bending its path. It joins by a file `name.mode.tsx` in
 * this folder whose default export is this. One that isn't there is never entered: nobody could leave it.
 */
export interface EditMode {
  /** As in the store's `activeMode`; "trim" for the dialog that cuts videos. */
  kind: string
  /** Drawn over the slide, at all times: it shows itself while its mode is on. */
  Overlay: ComponentType
  /** A press beside its handles ends it, with everything done so far. */
  leave?: () => void
  /** What the ids of its handles begin with, and the drag that a press on one of them begins. */
  handles?: [prefix: string, press: HandlePress]
  /** A double-click on one of its handles. */
  openHandle?: (handleId: string) => void
}
const files = import.meta.glob<{ default: EditMode }>('./**/*.mode.tsx', { eager: true })

export const editModes: readonly EditMode[] = Object.values(files).map((file) => file.default)
export const hasEditMode = (kind: string): boolean => editModes.some((mode) => mode.kind === kind)

/** While a mode is on, a double-click belongs to it. False when none is. */
export function openModeHandle(
  kind: string | null,
  { clientX, clientY }: Pick<MouseEvent, 'clientX' | 'clientY'>,
): boolean {
  if (!kind) return false
  // The press was caught by the canvas, and so is the double-click: its own target says nothing.
  const handle = document
    .elementFromPoint(clientX, clientY)
    ?.closest('[data-handle-id]')
    ?.getAttribute('data-handle-id')
  if (handle) editModes.find((mode) => mode.kind === kind)?.openHandle?.(handle)
  return true
}

/** The mode that is on, when it ends with a press elsewhere. */
export const leaveEditMode = (kind: string | null): boolean => {
  const leave = editModes.find((mode) => mode.kind === kind)?.leave
  leave?.()
  return leave !== undefined
}
