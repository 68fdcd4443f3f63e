import { lazy, StrictMode, Suspense, type ComponentType } from 'react'
import { createRoot } from 'react-dom/client'

/** The one page that every window loads; its address decides what it shows. */
export function showPage(page: Promise<ComponentType>): void {
  const Page = lazy(async () => ({ default: await page }))
  createRoot(document.getElementById('root')!).render(
    <StrictMode>
      <Suspense fallback={null}>
        <Page />
      </Suspense>
    </StrictMode>,
  )
}
