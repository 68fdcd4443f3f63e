import type { ComponentType } from 'react'

/**
 * What lies over the canvas at its sides. An area joins one by a file `name.panel.tsx` in the editor's folder whose
 * default export is this; the canvas makes room for it.
 */
export interface EditorPanel {
  side: 'left' | 'right'
  /** Stands in the error log, should it fail. */
  name: string
  Panel: ComponentType
}
const files = import.meta.glob<{ default: EditorPanel }>('./**/*.panel.tsx', { eager: true })
const panels = Object.entries(files).map(([path, file]) => ({ key: path, ...file.default }))

export const panelsAt = (side: EditorPanel['side']) => panels.filter((panel) => panel.side === side)
