import { lazy, Suspense } from 'react'
import { closeMissingFonts, keepFont, useMissingFonts } from '../../projects/missingFonts.ts'
import { useMissingFontCheck } from './useMissingFontCheck.ts'

const MissingFontsDialog = lazy(async () => ({
  default: (await import('./MissingFontsDialog.tsx')).MissingFontsDialog,
}))

export function MissingFontsNotice() {
  useMissingFontCheck()
  const { shown } = useMissingFonts()
  if (!shown) return null
  return (
    <Suspense fallback={null}>
      <MissingFontsDialog
        entries={shown.entries}
        replace={shown.applyReplace}
        keep={keepFont}
        onClose={closeMissingFonts}
      />
    </Suspense>
  )
}
