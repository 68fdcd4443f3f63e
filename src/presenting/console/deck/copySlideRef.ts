import { copySlideOntoTarget, loadSlideRef } from '../../../hooks/themes/copySlideRef.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { HeskSlide } from '../../../model/records.ts'
import { heskSlideToStoreSlide, storeSlideToHeskSlide } from '../../../model/slideConversion.ts'
import type { TemplateRef } from '../../../services/themes/themeRecords.ts'
import { crossThemeIntoSlides } from '../../../hooks/deck/crossTheme.ts'
import { placeOnSlide } from './deckEdits.ts'

const asHeld = (slide: HeskSlide) => heskSlideToStoreSlide(structuredClone(slide), '', 'presentation')

/** Lays the design of a theme's or a pack's slide onto one of the loaded presentation. */
export async function ovcCopySlideRefToSlide(ref: TemplateRef, slideId: string): Promise<boolean> {
  const { ovcActivePresentationProjectPath: target } = useEditorStore.getState()
  const { found, projectPath } = await loadSlideRef(ref)
  const [source] = await crossThemeIntoSlides([found], projectPath, target)
  return placeOnSlide(slideId, (slide) =>
    storeSlideToHeskSlide(copySlideOntoTarget(asHeld(source!), asHeld(slide)), { stripRuntime: false }),
  )
}
