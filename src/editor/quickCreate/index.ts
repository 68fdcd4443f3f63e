import { lazy } from 'react'

export { QuickCreateHost } from './QuickCreateHost.tsx'
export { openQuickCreate } from './quickCreateState.ts'
/** Loads when it is first shown: put it in a `Suspense`. */
export const ScripturePanel = lazy(async () => ({ default: (await import('./ScripturePanel.tsx')).ScripturePanel }))
