import { create } from 'zustand'
import type { SourceOptions } from '../../content/quickCreate/submission.ts'

export interface QuickCreateOpening {
  /** A slide role. */
  type: string
  into: 'open-file' | 'new-file'
  options?: SourceOptions
  /** What its fields hold from the start. */
  values?: Record<string, string>
}

export const useQuickCreate = create<{ opening: QuickCreateOpening | null }>()(() => ({ opening: null }))
/** One that is open stays, with what was entered in it. */
export const openQuickCreateWizard = (opening: QuickCreateOpening): void =>
  useQuickCreate.setState((state) => ({ opening: state.opening ?? opening }))
export const closeQuickCreateWizard = (): void => useQuickCreate.setState({ opening: null })
