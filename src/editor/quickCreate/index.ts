import { lazy } from 'react'

export { QuickCreateHost } from './QuickCreateHost.tsx'
export { openQuickCreateWizard } from './quickCreateState.ts'
/** Each loads when it is first shown: put it in a `Suspense`. */
export const ScripturePanel = lazy(async () => ({ default: (await import('./ScripturePanel.tsx')).ScripturePanel }))
export const AddSlideCards = lazy(async () => ({ default: (await import('./AddSlideCards.tsx')).AddSlideCards }))
export const QuickCreateDialog = lazy(async () => ({
  default: (await import('./QuickCreateDialog.tsx')).QuickCreateDialog,
}))
