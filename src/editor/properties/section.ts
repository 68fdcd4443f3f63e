import type { ComponentType } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { Layer, TextRecord } from '../../layers/layer.ts'

export interface SectionProps {
  layer: Layer
  /** Writes fields of the layer; a record such as `shape` is given whole. */
  onChange: (patch: Partial<Layer>) => void
  onTextChange: (patch: Partial<TextRecord>) => void
  /** Records an undo step: after each choice, and once at the end of an edit that writes while it runs. */
  pushHistory: () => void
}

/** For a choice that is made at once: writes it, then records its step. */
export const thenStep =
  <Value>(write: (value: Value) => void) =>
  (value: Value): void => {
    write(value)
    useEditorStore.getState().pushHistory()
  }

/**
 * A block of the Properties tab. An area joins one by a file `name.section.tsx` in the editor's folder whose default
 * export is this.
 */
export interface PropertySection {
  key: string
  title: string
  /** From the top. */
  order: number
  isOpenAtFirst?: boolean
  /** It is shown for the first of several chosen layers too, and sees to the others itself. */
  servesSeveral?: boolean
  isFor: (layer: Layer) => boolean
  /** A few words beside the title. */
  Summary?: ComponentType<{ layer: Layer }>
  Section: ComponentType<SectionProps>
}

const files = import.meta.glob<{ default: PropertySection }>('../**/*.section.tsx', { eager: true })
const sections = Object.values(files)
  .map((file) => file.default)
  .toSorted((a, b) => a.order - b.order)

export const sectionsFor = (layer: Layer): PropertySection[] => sections.filter(({ isFor }) => isFor(layer))
