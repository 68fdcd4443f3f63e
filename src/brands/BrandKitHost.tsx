import { lazy, Suspense, useEffect, useState } from 'react'
import { onPanelRequest } from '../ui/requests/panelRequests.ts'

const Wizard = lazy(async () => ({ default: (await import('./wizard/BrandKitWizard.tsx')).BrandKitWizard }))

/** Answers `openBrandKit`. */
export function BrandKitHost() {
  const [isOpen, setOpen] = useState(false)
  useEffect(() => onPanelRequest('brandKit', () => setOpen(true)), [])
  return <Suspense fallback={null}>{isOpen && <Wizard onClose={() => setOpen(false)} />}</Suspense>
}
