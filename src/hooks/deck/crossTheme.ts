import { prepareTemplates } from '../themes/applyTheme.ts'
import { useEditorStore } from '../useEditorStore.ts'
import type { HeskSlide, StoreSlide } from '../../model/records.ts'
import { toStoredSlides } from '../../model/slideConversion.ts'
import { changeSwatches } from '../../services/projectFolder/project/swatchesFile.ts'
import { crossThemeAssetBoundaryForSlides } from '../../services/themes/themeBoundary.ts'
import { loadThemeSwatches, themeFolder } from '../../services/themes/themeContent.ts'
import { importThemeSwatches } from '../../services/themes/themeSwatches.ts'
import { isOpenProject } from './openProjectFiles.ts'

async function intoClosedProject(slides: readonly StoreSlide[], source: string, target: string) {
  const theirs = await loadThemeSwatches(source)
  let lent = slides
  await changeSwatches(themeFolder(target), (file) => {
    const { value, added } = importThemeSwatches(slides, theirs, file.swatches ?? {})
    lent = value
    return Object.keys(added).length ? { ...file, swatches: { ...file.swatches, ...added } } : null
  })
  return crossThemeAssetBoundaryForSlides(lent, source, target, 'OrvaneAddSlideMenu')
}

/** Slides of a theme as a file of another project holds them: the media and swatches that they need come along. */
export async function crossThemeIntoSlides(
  slides: readonly StoreSlide[],
  source: string | undefined,
  target: string | null,
): Promise<HeskSlide[]> {
  const crossThemeAssetsIntoSlides = (projectPath: string) =>
    isOpenProject(target)
      ? prepareTemplates(useEditorStore.getState, { projectPath }, slides)
      : intoClosedProject(slides, projectPath, target!)
  return toStoredSlides(source ? await crossThemeAssetsIntoSlides(source) : slides, { stripRuntime: false })
}
