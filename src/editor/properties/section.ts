import type { ComponentType } from 'react'
import type { Layer, TextRecord } from '../../layers/layer.ts'

export interface SectionProps {
  layer: Layer
  /** Writes fields of the layer; a record such as `shape` is given whole. */
  onChange: (patch: Partial<Layer>) => void
  onTextChange: (patch: Partial<TextRecord>) => void
  /** Records an undo step: after each choice, and once at the end of an edit that writes while it runs. */
  pushHistory: () => void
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
  isFor: (layer: Layer) => boolean
  Section: ComponentType<SectionProps>
}

const files = import.meta.glob<{ default: PropertySection }>('../**/*.section.tsx', { eager: true })
const sections = Object.values(files)
  .map((file) => file.default)
  .toSorted((a, b) => a.order - b.order)

export const sectionsFor = (layer: Layer): PropertySection[] => sections.filter(({ isFor }) => isFor(layer))
