import { generateUuid } from '../../model/ids.ts'
import type { SliceCreator } from './state.ts'

export interface Guide {
  id: string
  axis: 'x' | 'y'
  /** Whole canvas pixels. */
  position: number
}
export type GuidesByFormat = Record<string, Guide[]>

/** Lines pulled out of the rulers, for each canvas format. They are saved with the project. */
export interface GuidesSlice {
  guidesByFormat: GuidesByFormat
  addGuide(formatId: string, axis: Guide['axis'], position: number): string
  /** Saves nothing: whoever drags calls `persistGuides` at the end. */
  moveGuide(formatId: string, guideId: string, position: number): void
  persistGuides(): void
  removeGuide(formatId: string, guideId: string): void
  clearGuides(formatId: string): void
  setGuidesByFormat(guides?: GuidesByFormat | null): void
}

export const createGuidesSlice: SliceCreator<GuidesSlice> = (set, get) => {
  const change = (formatId: string, edit: (guides: Guide[]) => Guide[]) =>
    set(({ guidesByFormat }) => ({
      guidesByFormat: { ...guidesByFormat, [formatId]: edit(guidesByFormat[formatId] ?? []) },
    }))
  const save = () => get().triggerAutoSave?.()
  return {
    guidesByFormat: {},
    addGuide: (formatId, axis, position) => {
      const guide = { id: `guide-${generateUuid()}`, axis, position: Math.round(position) }
      change(formatId, (guides) => [...guides, guide])
      save()
      return guide.id
    },
    moveGuide: (formatId, guideId, position) =>
      change(formatId, (guides) =>
        guides.map((guide) => (guide.id === guideId ? { ...guide, position: Math.round(position) } : guide)),
      ),
    persistGuides: save,
    removeGuide: (formatId, guideId) => {
      change(formatId, (guides) => guides.filter((guide) => guide.id !== guideId))
      save()
    },
    clearGuides: (formatId) => {
      if (get().guidesByFormat[formatId]) change(formatId, () => [])
      save()
    },
    setGuidesByFormat: (guides) => set({ guidesByFormat: guides ?? {} }),
  }
}
