import { StrictMode, Suspense, type ComponentType } from 'react'
import { createRoot } from 'react-dom/client'
import { keepPresses } from '../ui/keptPresses.ts'
import { leaveKeysToInputMethod } from '../ui/keys/composedKeys.ts'

/** The one page that every window loads; its address decides what it shows. */
export async function showPage(page: Promise<ComponentType>): Promise<void> {
  keepPresses(document)
  leaveKeysToInputMethod(window)
  const root = createRoot(document.getElementById('root')!)
  // Whatever is drawn here takes away what the window shows already: nothing may come before the page itself.
  const Page = await page
  root.render(
    <StrictMode>
      <Suspense fallback={null}>
        <Page />
      </Suspense>
    </StrictMode>,
  )
}
